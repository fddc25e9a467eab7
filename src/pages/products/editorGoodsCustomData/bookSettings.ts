import { fieldSettingTypes } from '@/shared/settings'
import type { SettingGroup } from '@/components/settings/settings'

// Settings for a form field: whether it is shown, and whether it is required.
const visibilityAndRequired = (title: string, show: string, required: string): SettingGroup => ({
  title,
  settings: [
    { label: '是否显示', field: show },
    { label: '是否必填', field: required },
  ],
})
const requiredSetting = (title: string, field: string): SettingGroup => ({
  title,
  settings: [{ label: '是否必填', field }],
})

const financeSettings = [
  visibilityAndRequired('项目', 'is_project_show', 'is_project_required'),
  visibilityAndRequired('部门', 'is_department_show', 'is_department_required'),
  visibilityAndRequired('发票', 'is_invoice_show', 'is_invoice_required'),
  requiredSetting('应收应付账期', 'is_account_period_required'),
  { title: '报销转为支出', settings: [{ label: '是否抵扣备用金', field: 'is_petty_cash_offset' }] },
  requiredSetting('来往单位', 'is_payee_required'),
  requiredSetting('发票号码', 'is_invoice_no_required'),
  requiredSetting('经手人', 'is_sponsor_required'),
] satisfies SettingGroup[]

const productSettings = [
  visibilityAndRequired('条码', 'is_product_barcode_show', 'is_product_barcode_required'),
  visibilityAndRequired('销售税率', 'is_product_sale_tax_rate_show', 'is_product_sale_tax_rate_required'),
  visibilityAndRequired(
    '采购税率',
    'is_product_purchase_tax_rate_show',
    'is_product_purchase_tax_rate_required',
  ),
  visibilityAndRequired(
    '销售提成金额',
    'is_product_sales_commission_amount_show',
    'is_product_sales_commission_amount_required',
  ),
  visibilityAndRequired(
    '销售提成比率',
    'is_product_sales_commission_rate_show',
    'is_product_sales_commission_rate_required',
  ),
  visibilityAndRequired(
    '技术安装费金额',
    'is_product_technical_installation_fee_show',
    'is_product_technical_installation_fee_required',
  ),
  visibilityAndRequired(
    '技术安装费比率',
    'is_product_technical_installation_fee_rate_show',
    'is_product_technical_installation_fee_rate_required',
  ),
  visibilityAndRequired(
    '技术安装工',
    'is_product_technical_erector_show',
    'is_product_technical_erector_required',
  ),
  visibilityAndRequired('库存预警', 'is_product_stock_forewarn_show', 'is_product_stock_forewarn_required'),
  { title: '报价单', settings: [{ label: '是否仅录入员可见', field: 'is_show_quotation_self' }] },
] satisfies SettingGroup[]

/** Title and settings of the page, by the `custom_type` of its query. */
export const settingSections: Record<string, { title: string; groups: SettingGroup[] }> = {
  [fieldSettingTypes.finance]: { title: '财务', groups: financeSettings },
  [fieldSettingTypes.products]: { title: '商品', groups: productSettings },
}

/** Fields of all settings, in the order in which they are sent. */
export const settingFields = [
  'is_project_show',
  'is_project_required',
  'is_department_show',
  'is_department_required',
  'is_invoice_show',
  'is_invoice_required',
  'is_account_period_required',
  'is_petty_cash_offset',
  ...productSettings.slice(0, -1).flatMap(({ settings }) => settings.map(({ field }) => field)),
  'is_show_quotation_self',
  'is_payee_required',
  'is_invoice_no_required',
  'is_sponsor_required',
]

import { attachments, idOf, defineKind, money, quantity, text } from '../../core'

/** A fixed asset of the company. */
export const asset = defineKind(
  'asset',
  {
    asset_name: text,
    category_id: idOf('category.assettype'),
    category_name: text,
    quantity,
    unit: text,
    original_value: money,
    asset_no: text,
    /** Model or size. */
    specific: text,
    /** The employee who keeps the asset. */
    employee_id: idOf('employee'),
    employee_name: text,
    remark: text,
    attach_list: attachments,
  },
  {
    title: '资产',
    dataset: 'asset',
    module: 'asset_list',
    amount: 'original_value',
    nameField: 'asset_name',
    searchFields: ['asset_name', 'asset_no', 'specific', 'employee_name', 'remark'],
    required: {
      asset_name: '请填写资产名称',
      category_id: '请选择资产分类',
      quantity: '请填写资产数量',
      original_value: '请填写资产原始值',
    },
  },
)

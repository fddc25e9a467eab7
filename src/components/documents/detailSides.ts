import { documentTypes, type DocumentType, contractTypes, type ContractType } from '@/shared/documents'
import { type FormSide, formSides } from './formSides'

/** What differs between the detail pages of sales, purchases and members' orders. */
export interface DetailSide {
  document: FormSide
  /** Side of the document that can be created from this one. */
  otherSide: FormSide
  actions: {
    audit: 'AuditSales' | 'AuditPurchase'
    revoke: 'RevokeSales' | 'RevokePurchase'
    remove: 'DeleteSales' | 'DeletePurchase'
  }
  /** Titles of the dialogs in which an approver approves or rejects. */
  decisionTitles: [pass: string, reject: string]
  /** Open amount of the counterparty: its word, the reply's list of debts, and their kind. */
  debt: {
    word: '应收' | '应付'
    title?: string
    list: 'receivable_list' | 'payable_list'
    kind: 'receivable' | 'payable'
  }
  /** Lists of the reply with bills and with advances that were used for the document. */
  bills: { list: 'income_list' | 'expenditure_list'; title: string; kind: 'income' | 'expenditure' }
  advances: {
    list: 'prereceivable_list' | 'prepayable_list'
    title: string
    kind: 'prereceivable' | 'prepayable'
  }
  contract_type: ContractType
  /** Stock step of a document and of a return. */
  stockSteps: Record<DocumentType, { label: '出库' | '入库'; flag: 'stock_out' | 'stock_in' }>
  convertLabel: '转采购单' | '转销售单'
  texts: Record<DocumentType, { paid: string; open: string; serials: string; share: string }>
  /** Other labels for some rows. */
  labels?: { employee: string; channel: string; discount: string; added: string }
  /** Unit after the total of a line. */
  unit: '' | ' 元'
  shareText: string
}

// In a return, goods and money move in the opposite direction.
const received = { paid: '已收金额', open: '应收余额' }
const spent = { paid: '已付金额', open: '应付余额' }
const out = { label: '出库', flag: 'stock_out' } as const
const into = { label: '入库', flag: 'stock_in' } as const

const sales: DetailSide = {
  document: formSides.sales,
  otherSide: formSides.purchase,
  actions: { audit: 'AuditSales', revoke: 'RevokeSales', remove: 'DeleteSales' },
  decisionTitles: ['销售单审核操作', '销售单驳回操作'],
  debt: { word: '应收', list: 'receivable_list', kind: 'receivable' },
  bills: { list: 'income_list', title: '收入账单', kind: 'income' },
  advances: { list: 'prereceivable_list', title: '预收款抵扣', kind: 'prereceivable' },
  contract_type: contractTypes.sales,
  stockSteps: { [documentTypes.order]: out, [documentTypes.return]: into },
  convertLabel: '转采购单',
  texts: {
    [documentTypes.order]: { ...received, serials: '销售出库记录', share: '销售出货单分享' },
    [documentTypes.return]: { ...spent, serials: '销售退货入库记录', share: '销售退货单分享' },
  },
  unit: '',
  shareText: '销售单详情,点击查看',
}

export const detailSides: Record<'sales' | 'purchase' | 'members', DetailSide> = {
  sales,
  members: {
    ...sales,
    document: formSides.members,
    debt: { ...sales.debt, title: '关联应收款' },
    bills: { ...sales.bills, title: '关联收入单' },
    advances: { ...sales.advances, title: '关联预收货款抵扣' },
    labels: { employee: '员工', channel: '渠道来源', discount: '折扣金额', added: '录入时间' },
  },
  purchase: {
    document: formSides.purchase,
    otherSide: formSides.sales,
    actions: { audit: 'AuditPurchase', revoke: 'RevokePurchase', remove: 'DeletePurchase' },
    decisionTitles: ['采购单审核操作', '采购单驳回操作'],
    debt: { word: '应付', list: 'payable_list', kind: 'payable' },
    bills: { list: 'expenditure_list', title: '支出账单', kind: 'expenditure' },
    advances: { list: 'prepayable_list', title: '预付款抵扣', kind: 'prepayable' },
    contract_type: contractTypes.purchase,
    stockSteps: { [documentTypes.order]: into, [documentTypes.return]: out },
    convertLabel: '转销售单',
    texts: {
      [documentTypes.order]: { ...spent, serials: '采购入库记录', share: '采购进货单分享' },
      [documentTypes.return]: { ...received, serials: '采购退货出库库记录', share: '采购退货单分享' },
    },
    unit: ' 元',
    shareText: '采购单详情,点击查看',
  },
}

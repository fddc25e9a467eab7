import { billRelationTypes } from '@/shared/bills'
import { categoryTypes } from '@/shared/categoryTypes'
import { loanTypes } from '@/shared/loans'
import type { ModuleKey, Operation } from '@/shared/rights'
import { stockOrderTypes } from '@/shared/stock'
import type { PageName, Query } from '@/shell/pages'
import { getPms, isAdministrator } from './session'
import { showMissingRight } from './sessionRefresh'

// The rights to the entry forms. Users who lack them are refused when they open a form, not only when they save it.

/** Returns whether the user may open a form with this query. */
type Check = (query: Query) => boolean

/** Returns whether an id in a query belongs to a stored record. For a new record it is 0 or missing. */
const isStored = (id?: string) => Number(id) > 0
/** Returns whether the user has the right to at least one of these operations. */
const can = (module: ModuleKey, ...operations: Operation[]) =>
  operations.some((operation) => getPms(module, operation) === 1)

/**
 * Check for a form of new and stored records. `idField` is the query field with the id. The right to delete is enough for a
 * stored record, because many forms also have a button for that.
 */
const addOrEdit =
  (module: ModuleKey, idField = 'id'): Check =>
  (query) =>
    isStored(query[idField]) ? can(module, 'edit', 'delete') : can(module, 'add')
/** Check for a form in which users without the right to edit can still look at a stored record. */
const addOrView =
  (module: ModuleKey, idField = 'id'): Check =>
  (query) =>
    isStored(query[idField]) || can(module, 'add')

/** Check for the form of a bill. Users who may only settle debts can open it for a debt. */
const addBill =
  (module: ModuleKey): Check =>
  (query) =>
    Number(query.relation_type) === billRelationTypes.debt || addOrView(module)(query)

/** Check for the form of a category. Users who may add records can also add a category for them. */
function addOrEditCategory({ classifyType, category_id }: Query): boolean {
  const { module, usedIn } = categoryTypes[Number(classifyType)] ?? {}
  if (!module) return true
  if (isStored(category_id)) return can(module, 'edit', 'delete')
  return can(module, 'add') || (!!usedIn && can(usedIn, 'add'))
}

const checks: Partial<Record<PageName, Check>> = {
  addIncomeBill: addBill('income_list'),
  addSpendBill: addBill('expenditure_list'),
  addReceivableBill: addOrEdit('receivable_list'),
  addPayBill: addOrEdit('payable_list'),
  addInvestment: addOrEdit('investmentbonus_list'),
  addBonus: addOrEdit('investmentbonus_list'),
  addInvoice: addOrEdit('invoice_list'),
  addPreInvoice: addOrEdit('invoice_list'),
  checkInvoiceHgList: () => can('invoice_list', 'add'),
  preReceivableAccount: addOrEdit('prereceivable_list', 'prereceivableId'),
  prePayableAccount: addOrEdit('prepayable_list', 'prepayableId'),
  editorPayType: () => can('payment_account', 'add'),
  payTypeHandlingCharge: () => can('payment_account', 'add'),
  payTypeInitialBalance: () => can('payment_account', 'balanceset'),
  transferPayType: () => can('payment_account', 'transfer'),
  editorHandlingCharge: addOrView('payment_account', 'charge_id'),
  editorBook: ({ book_id }) => (isStored(book_id) ? isAdministrator() : can('book_list', 'add')),
  editorClassify: addOrEditCategory,
  editorTagClassify: () => can('income_list', 'add') || can('expenditure_list', 'add'),
  editorIncomeAttribute: () => isAdministrator(),
  editorCustomer: addOrEdit('customer_list'),
  editorSecondCustomer: addOrEdit('customer_list'),
  customerSetPassword: () => can('customer_list', 'edit'),
  // The list of projects also contains shops, which have a right of their own.
  editorProject: (query) =>
    addOrEdit('project_list')(query) || (isStored(query.id) && can('shop_list', 'edit', 'delete')),

  editorErpGoods: addOrEdit('stock_product_list', 'productId'),
  editorErpServiceGoods: addOrEdit('stock_product_list', 'productId'),
  editorErpGroupGoods: addOrEdit('stock_product_list', 'productId'),
  editorErpUnit: addOrEdit('stock_product_list'),
  editorErpWarehouse: addOrEdit('stock_warehouse', 'warehouseId'),
  erpAddProductSerialNumber: () => can('stock_product_list', 'edit'),
  erpEditorSerialNumber: () => can('stock_product_list', 'edit'),
  editorErpGroupGoodsStock: () => can('stock_product_list', 'edit'),
  mergeWarehouse: () => can('stock_warehouse', 'edit'),
  addPurchaseCar: () => can('stock_purchase_bill', 'add'),
  editorPurchaseOrderBatch: () => can('stock_purchase_list', 'add'),
  editorGoodsStockTake: addOrEdit('stock_check'),
  editorGoodsStockTransfer: addOrEdit('stock_allocation'),
  editorOtherOrder(query) {
    const isInbound = Number(query.op_type) === stockOrderTypes.inbound
    return addOrEdit(isInbound ? 'stock_inbound_list' : 'stock_outbound_list', 'boundId')(query)
  },

  addDeclare: addOrEdit('reimbursement_list'),
  addWorkerLoan(query) {
    const isPettyCash = Number(query.come_loan_type) === loanTypes.pettyCash
    return addOrEdit(isPettyCash ? 'petty_cash_list' : 'loan_list')(query)
  },
  editOutClockAddress: addOrEdit('punch_rule_settings', 'address_id'),
  outClockWorkersSelect: () => can('punch_employee_list', 'add', 'delete'),
  outClockAddressWorkersSelect: () => can('punch_rule_settings', 'edit'),
  outClockAddressSelect: () => can('punch_employee_list', 'edit'),

  mrpAddTask: addOrEdit('production_task', 'task_id'),
  mrpAddOutTask: addOrEdit('production_task', 'task_id'),
  mrpAddFastTask: addOrView('production_task', 'task_id'),
  mrpAddTaskCheck: () => can('production_task', 'edit'),
  mrpAddTaskFullStorage: () => can('production_task', 'edit'),
  mrpAddTaskSecondStorage: () => can('production_task', 'edit'),
  mrpExecuteTaskProcedure: () => can('production_task', 'edit'),
  mrpTaskMaterialReceive: () => can('production_task', 'edit'),
  mrpTaskMaterialUse: () => can('production_task', 'edit'),
  mrpAddOutTaskCheck: () => can('production_task', 'edit'),
  mrpAddOutTaskMaterial: () => can('production_task', 'edit'),
  mrpAddOutTaskStorage: () => can('production_task', 'edit'),
  mrpFastTaskMaterialOutbound: () => can('production_task', 'edit'),
  mrpFastTaskProductInbound: () => can('production_task', 'edit'),
  mrpAddProcedure: addOrEdit('production_process', 'process_id'),
  mrpAddGoodsBomProcedure: addOrEdit('production_bom', 'bom_process_id'),
  mrpAddGoodsBomMaterialList: () => can('production_bom', 'add', 'edit'),
  mrpGoodsBomSelectProcedure: () => can('production_bom', 'add', 'edit'),
  mrpAddTaskWage: () => can('production_piecework', 'add'),
  mrpAddTaskTimeWage: () => can('production_timework', 'add'),

  editorMember: addOrEdit('member_list', 'memberId'),
  memberEditorGradeInfo: addOrView('level_list', 'level_id'),
  memberEditorShop: addOrView('shop_list', 'projectId'),
  memberShopPermiss: () => can('shop_authority', 'edit'),
  memberShopPermissDefault: () => can('shop_authority', 'edit'),
  memberAddPackage: addOrEdit('package_list', 'productId'),
  memberPackagePayment: () => can('billing_cashier', 'add'),
  memberFastPayment: () => can('billing_cashier', 'add') || can('income_list', 'add'),
  memberRechargeBalance: () => can('recharge_list', 'add'),
  memberChangeBalance: () => can('recharge_list', 'add'),
  memberChangeCredit: () => can('integral_flow', 'add'),
  memberOrderPayment: addOrView('member_sale_list', 'salesId'),
}

/** The entry forms that need a right. */
export const restrictedForms = Object.keys(checks) as PageName[]

/** Returns whether the user has the right to a page with this query. Only entry forms need one. */
export const hasRightToPage = (name: PageName, query: Query): boolean => checks[name]?.(query) ?? true

/** Returns whether the user may open a page. If he lacks the right to an entry form, also shows a message. */
export function canOpenPage(name: PageName, query: Query): boolean {
  const isAllowed = hasRightToPage(name, query)
  if (!isAllowed) showMissingRight()
  return isAllowed
}

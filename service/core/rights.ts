import { type ModuleKey, type Operation, moduleKeys } from '../../src/shared/rights'

/** The rights of a user in one book: for each module, the operations that are allowed (1). */
export type Rights = Partial<Record<ModuleKey, Partial<Record<Operation, number>>>>

/** A single right, such as 'income_list.edit'. */
export type Right = `${ModuleKey}.${Operation}`

export const commonOperations: Operation[] = ['show', 'view', 'add', 'edit', 'delete', 'audit']

/** The operations that only some modules have, in addition to the common ones. */
export const extraOperations: Partial<Record<ModuleKey, Operation[]>> = {
  payment_account: ['transfer', 'balanceset'],
  stock_sale_list: ['viewfinanceinfo', 'payment'],
  stock_sale_refund_list: ['viewfinanceinfo', 'payment'],
  stock_purchase_list: ['viewfinanceinfo', 'payment'],
  stock_purchase_refund_list: ['viewfinanceinfo', 'payment'],
  stock_quotation_list: ['viewfinanceinfo'],
  stock_purchase_bill: ['viewfinanceinfo'],
  stock_balance: ['viewfinanceinfo'],
  stock_product_list: ['viewpurchaseprice', 'viewsaleprice'],
  contract_list: ['viewfinanceinfo'],
  contract_list1: ['viewfinanceinfo', 'payment'],
  contract_list2: ['viewfinanceinfo', 'payment'],
}

export const operationsOf = (module: ModuleKey) => [...commonOperations, ...(extraOperations[module] ?? [])]

/**
 * Returns the right to see the amounts of a module's records (`viewfinanceinfo`), or to settle them (`payment`). In modules
 * without this operation it's the right to edit.
 */
export const moneyRight = (module: ModuleKey, operation: 'viewfinanceinfo' | 'payment'): Right =>
  `${module}.${operationsOf(module).includes(operation) ? operation : 'edit'}`

/** Returns the rights to enter payments for the records of a module. A user needs only one of them. */
export const rightsToSettle = (module: ModuleKey): Right[] => [
  moneyRight(module, 'payment'),
  // Cashiers who sell to members also take their money.
  ...(module === 'member_sale_list' ? [`${module}.add` as const] : []),
]

/** Returns a set of rights: these operations in each of these modules. Without `operations`, all operations are allowed. */
export const rightsFor = (modules: readonly ModuleKey[], operations?: Operation[]): Rights =>
  Object.fromEntries(
    modules.map((module) => [
      module,
      Object.fromEntries((operations ?? operationsOf(module)).map((operation) => [operation, 1])),
    ]),
  )

export const allRights: Rights = rightsFor(moduleKeys)

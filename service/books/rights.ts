import { type ModuleKey, type Operation, moduleKeys } from '../../src/shared/rights'

/** What a user may do: module by module, operation by operation; 1 grants. */
export type Rights = Partial<Record<ModuleKey, Partial<Record<Operation, number>>>>

/** One thing that a user may be allowed, as actions name it: 'income_list.edit'. */
export type Right = `${ModuleKey}.${Operation}`

export const commonOperations: Operation[] = ['show', 'view', 'add', 'edit', 'delete', 'audit']

/** Operations that only these modules know. */
export const finerOperations: Partial<Record<ModuleKey, Operation[]>> = {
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

export const operationsOf = (module: ModuleKey) => [...commonOperations, ...(finerOperations[module] ?? [])]

/** The right to see the money of a module's records, or to settle them. Where a module knows none, who edits them may. */
export const finer = (module: ModuleKey, operation: 'viewfinanceinfo' | 'payment'): Right =>
  `${module}.${operationsOf(module).includes(operation) ? operation : 'edit'}`

/** One of these rights settles what belongs to a module: whoever sells to members also takes their money. */
export const rightsToSettle = (module: ModuleKey): Right[] => [
  finer(module, 'payment'),
  ...(module === 'member_sale_list' ? [`${module}.add` as const] : []),
]

export const grant = (modules: readonly ModuleKey[], operations?: Operation[]): Rights =>
  Object.fromEntries(
    modules.map((module) => [
      module,
      Object.fromEntries((operations ?? operationsOf(module)).map((operation) => [operation, 1])),
    ]),
  )

export const everyRight: Rights = grant(moduleKeys)

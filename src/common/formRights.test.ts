import { posix } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createContext } from '../../service/context'
import { type Right, refuse, sessions, transact } from '../../service/core'
import { actions } from '../../service/server'
import { category } from '../../service/records/masterData/categories'
import { project } from '../../service/records/masterData/projects'
import { openCompany } from '../../service/testing'
import { balanceFlows, creditFlows } from '@/shared/memberFlows'
import { categoryTypeCodes } from '@/shared/categoryTypes'
import { loanTypes } from '@/shared/loans'
import { moduleKeys, type Operation } from '@/shared/rights'
import { stockOrderTypes } from '@/shared/stock'
import type { PageName, Query } from '@/shell/pages'
import { storage } from '@/shell/storage'
import { hasRightToPage, restrictedForms } from './formRights'
import { emptyStorage, signIn } from './session.fixture'

vi.mock('@/shell/messages', () => ({ toast: vi.fn() }))

/** The action that saves a form, with request fields and a query of the form that determine the right. */
type Save = [action: string, fields?: Query, query?: Query]

/** How each form is saved. A form with several entries is saved in different ways. */
const saves: Partial<Record<PageName, Save[]>> = {
  addIncomeBill: [['FinanceService.SaveIncome']],
  addSpendBill: [['FinanceService.SaveExpenditure']],
  addReceivableBill: [['FinanceService.SaveReceivable']],
  addPayBill: [['FinanceService.SavePayable']],
  preReceivableAccount: [['FinanceService.SavePreReceivable']],
  prePayableAccount: [['FinanceService.SavePrePayable']],
  addInvestment: [['InvestmentBonusService.SaveInvestment']],
  addBonus: [['InvestmentBonusService.SaveBonus']],
  addInvoice: [['ContractInvoiceService.SaveInvoice']],
  addPreInvoice: [['ContractInvoiceService.SaveInvoice']],
  checkInvoiceHgList: [['ContractInvoiceService.MinusHGCancellation']],
  editorPayType: [['FinanceService.SavePayType']],
  payTypeHandlingCharge: [['FinanceService.SavePayTypeChargeSetting']],
  payTypeInitialBalance: [['FinanceService.SavePayTypeBalance']],
  transferPayType: [['FinanceService.SavePayTypeTransfer']],
  editorHandlingCharge: [['FinanceService.SavePayTypeCharge']],
  editorBook: [['UserService.SaveBook']],
  editorClassify: [
    [
      'CategoryService.SaveCategory',
      { category_type: 'incometype' },
      { classifyType: String(categoryTypeCodes.income) },
    ],
  ],
  editorTagClassify: [['FinanceService.SaveTags']],
  editorIncomeAttribute: [['FinanceService.SaveAttribute']],
  editorCustomer: [['CustomerService.SaveCustomer']],
  editorSecondCustomer: [['CustomerService.SaveProject']],
  customerSetPassword: [['CustomerService.SetCustomerPassword']],
  editorProject: [['ProjectService.SaveProject']],

  editorErpGoods: [['StockService.SaveProduct']],
  editorErpServiceGoods: [['StockService.SaveProduct']],
  editorErpGroupGoods: [['StockService.SaveProductAssemble']],
  editorErpGroupGoodsStock: [['StockService.ProductAssembleInbound'], ['StockService.SplitProduct']],
  editorErpUnit: [['StockService.SaveUnit']],
  editorErpWarehouse: [['StockService.SaveWarehouse']],
  mergeWarehouse: [['StockService.WarehouseMerge']],
  erpAddProductSerialNumber: [['StockService.SaveSerialNumber']],
  erpEditorSerialNumber: [['StockService.SaveSerialNumber']],
  addPurchaseCar: [['StockService.BatchSavePurchaseBill']],
  editorPurchaseOrderBatch: [['StockService.BatchPurchase']],
  editorGoodsStockTake: [['StockService.SaveCheck']],
  editorGoodsStockTransfer: [['StockService.SaveAllocation']],
  editorOtherOrder: [
    ['StockService.SaveInbound', {}, { op_type: String(stockOrderTypes.inbound) }],
    ['StockService.SaveOutbound', {}, { op_type: String(stockOrderTypes.outbound) }],
  ],

  addDeclare: [['EmployeeService.SaveReimbursementByUserId']],
  addWorkerLoan: [loanTypes.loan, loanTypes.pettyCash]
    .map(String)
    .map((loan_type) => ['FinanceService.SaveLoan', { loan_type }, { come_loan_type: loan_type }]),
  editOutClockAddress: [['EmployeeService.SaveFieldPunchAddress']],
  outClockWorkersSelect: [['EmployeeService.SaveFieldPunchEmployee']],
  outClockAddressWorkersSelect: [['EmployeeService.SaveFieldPunchAddressEmployee']],
  outClockAddressSelect: [['EmployeeService.SaveFieldPunchAddressEmployee2']],

  mrpAddTask: [['ProductionService.task_save']],
  mrpAddOutTask: [['ProductionService.outsourcing_save']],
  mrpAddFastTask: [['ProductionService.rapid_task_save']],
  mrpAddTaskCheck: [['ProductionService.task_acceptance_save']],
  mrpAddTaskFullStorage: [['ProductionService.task_inbound']],
  mrpAddTaskSecondStorage: [['ProductionService.task_byproduct_inbound']],
  mrpExecuteTaskProcedure: [['ProductionService.task_process_execution']],
  mrpTaskMaterialReceive: [['ProductionService.task_material_picking']],
  mrpTaskMaterialUse: [['ProductionService.task_material_used']],
  mrpAddOutTaskCheck: [['ProductionService.outsourcing_acceptance_save']],
  mrpAddOutTaskMaterial: [['ProductionService.task_material_save']],
  mrpAddOutTaskStorage: [['ProductionService.outsourcing_inbound']],
  mrpFastTaskMaterialOutbound: [['ProductionService.rapid_task_outbound']],
  mrpFastTaskProductInbound: [['ProductionService.rapid_task_inbound']],
  mrpAddProcedure: [['ProductionService.process_save']],
  mrpAddGoodsBomProcedure: [['ProductionService.bom_process_save']],
  mrpAddGoodsBomMaterialList: [['ProductionService.bom_material_save2']],
  mrpGoodsBomSelectProcedure: [['ProductionService.bom_process_save2']],
  mrpAddTaskWage: [['ProductionService.piecework_save']],
  mrpAddTaskTimeWage: [['ProductionService.timework_save']],

  editorMember: [['MemberService.SaveMember']],
  memberEditorGradeInfo: [['MemberService.SaveMemberLevel']],
  memberEditorShop: [['ProjectService.SaveProject', { is_shop: '1' }]],
  memberShopPermiss: [['MemberService.SaveShopAuthority']],
  memberShopPermissDefault: [['MemberService.SaveShopDefault']],
  memberAddPackage: [['MemberService.SavePackageProduct']],
  memberPackagePayment: [['MemberService.PackageConsume']],
  memberFastPayment: [
    ['MemberService.SaveAccount', { flow_type: String(balanceFlows.spent) }],
    ['MemberService.SaveIntegral', { flow_type: String(creditFlows.spent) }],
    ['FinanceService.SaveIncome', { incomeId: '0' }], // always a new bill
  ],
  memberRechargeBalance: [['MemberService.Recharge']],
  memberChangeBalance: [['MemberService.SaveAccount']],
  memberChangeCredit: [['MemberService.SaveIntegral']],
  memberOrderPayment: [['StockService.SaveSales', { is_member_order: '1' }]],
}

const now = '2026-03-15 12:00:00'
const { db, book, ask, addUser } = openCompany()
const clerk = sessions.personById(db, addUser().id, now)!

/** Returns whether the service lets a sub-account run an action. `hasRight` replaces his rights. Changes nothing. */
function canSave(action: string, fields: Query, hasRight: (right: Right) => boolean): boolean {
  const context = Object.assign(
    createContext(clerk, book.id, { db, today: '2026-03-15', now, log: () => {} }),
    {
      hasRight,
      requireRight: (right: Right) => void (hasRight(right) || refuse('暂无该权限')),
    },
  )
  let message = ''
  const undo = new Error('undo')
  const run = () => {
    try {
      actions.get(action)!(fields, context)
    } catch (error) {
      message = (error as Error).message
    }
    throw undo
  }
  expect(() => transact(db, run)).toThrow(undo)
  return !['暂无该权限', '本账号暂无权限'].includes(message)
}

/** Ids of stored records, for forms in which the record determines the right. */
const storedIds: Partial<Record<PageName, number[]>> = {
  editorClassify: [book.first(category, { category_type: 'incometype' })!.id],
  editorProject: [0, 1].map((is_shop) => book.save(project, { project_name: `花房${is_shop}`, is_shop }).id),
}

/** Returns the rights of which a user needs only one to send a request for an action. */
function findRightsToSave(action: string, request: Query): Right[] {
  const checkedRights = new Set<Right>()
  canSave(action, request, (right) => (checkedRights.add(right), false))
  return [...checkedRights].filter((right) => canSave(action, request, (each) => each === right))
}

const operations = ['add', 'edit', 'delete', 'payment', 'transfer', 'balanceset'] satisfies Operation[]
const allRights = moduleKeys.flatMap((module) => operations.map((operation) => [module, operation] as const))
const canOpen = (form: PageName, query: Query, grants = {}) => {
  signIn(grants)
  return hasRightToPage(form, query)
}

/** Returns an object that also contains `id` in each field that is named like one. */
const addIds = (known: Query, id: number): Query =>
  new Proxy(known, {
    get: (_, name) => known[String(name)] ?? (/id$/i.test(String(name)) ? String(id) : undefined),
  })

const sources = import.meta.glob<string>('/src/{pages,components}/**/*.{ts,vue}', {
  query: '?raw',
  import: 'default',
  eager: true,
})
/** Returns the code of a page and of all components and configurations that it uses. */
function readPageCode(page: PageName): string {
  const visited = new Set<string>()
  const visit = (path: string): string => {
    if (visited.has(path)) return ''
    visited.add(path)
    const code = sources[path] ?? ''
    const imports = [...code.matchAll(/from '(@|\.[^']*?)\/([^']+)'/g)].map(([, base, rest]) => {
      const folder = base === '@' ? '/src' : posix.join(posix.dirname(path), base!)
      const file = posix.join(folder, rest!)
      return file.endsWith('.vue') ? file : `${file}.ts`
    })
    return [code, ...imports.map(visit)].join('\n')
  }
  return visit(Object.keys(sources).find((path) => path.endsWith(`/${page}/${page}.vue`))!)
}

beforeEach(emptyStorage)

test.each(restrictedForms)('%s opens for those who may save it', (form) => {
  const ways = saves[form]!
  expect(ways, 'the action that saves this form has to be listed above').toBeDefined()
  const code = readPageCode(form)
  for (const [action] of ways) expect(code).toContain(`'${action.split('.')[1]}'`)

  for (const isStored of [false, true]) {
    const ids = storedIds[form] ?? [book.id]
    const toRequests = (known: Query = {}) => (isStored ? ids.map((id) => addIds(known, id)) : [known])
    const rightsToSave = ways.flatMap(([action, fields]) =>
      toRequests(fields).flatMap((request) => findRightsToSave(action, request)),
    )
    const queries = ways.flatMap(([, , query]) => toRequests(query))
    const opensFor = (grants: object) => queries.some((query) => canOpen(form, query, grants))
    // Forms that open without any right hide the button that saves a stored record.
    if (isStored && opensFor({})) continue

    const rightsToOpen = allRights
      .filter(([module, operation]) => opensFor({ [module]: operation }))
      .map((right) => right.join('.'))
    expect(rightsToOpen).toEqual(expect.arrayContaining(rightsToSave))
    const otherRights = rightsToOpen.filter((right) => !rightsToSave.includes(right as Right))
    // Stored records can also be deleted in their forms.
    expect(otherRights.filter((right) => !isStored || !right.endsWith('.delete'))).toEqual([])
  }
})

test('the administrator can open all forms', () => {
  storage.set('UserInfo', ask('UserService.StartLogin').UserInfo)
  const queries = [{}, addIds({}, book.id)]
  expect(restrictedForms.filter((form) => !queries.every((query) => hasRightToPage(form, query)))).toEqual([])
})

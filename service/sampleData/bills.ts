import { counterpartyStatuses } from '../../src/shared/counterparties'
import { transfer } from '../records/masterData/accounts'
import { expenditure, income } from '../records/money/bills'
import { category } from '../records/masterData/categories'
import { counterparty } from '../records/masterData/counterparties'
import { department } from '../records/masterData/staff'
import type { SeedContext } from './'
import { calculateChargeFields, createAccounts } from './accounts'
import { setDepartmentApprover } from './approvers'

/** Recurring bills: category, lowest and highest amount, remark. */
const incomes = [
  ['销售收入', 320, 5800, '门店销售'],
  ['销售收入', 1500, 12000, '批发订单货款'],
  ['服务收入', 200, 1800, '上门布置服务'],
] as const
const expenses = [
  ['采购支出', 800, 6800, '进货'],
  ['差旅费', 80, 900, '拜访客户'],
  ['办公费', 30, 460, '办公用品'],
  ['业务招待费', 120, 800, '客户用餐'],
] as const
/** Transfers between accounts: days ago, index of the source, index of the target, amount, charge, remark. */
const transfers = [
  [120, 2, 1, 3000, 3, '收款码余额提现'],
  [82, 0, 1, 2500, 0, '营业款存入银行'],
  [46, 2, 1, 6000, 6, '收款码余额提现'],
  [12, 1, 0, 1000, 0, '门店找零备用'],
  [2, 2, 1, 1500, 1.5, '收款码余额提现'],
] as const

/**
 * Adds accounts, and five months of income, expenses and transfers. Run it after the staff, the counterparties and the
 * category levels were added.
 */
export function seedBills({ administrator, daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(150))
  const accounts = createAccounts(start)
  const parties = (customer_type_name: string) =>
    start.all(counterparty, {
      where: { customer_type_name, status: counterpartyStatuses.active },
      order: 'id',
    })
  const [buyers, sellers] = [parties('客户'), parties('供应商')]
  const marketing = start.first(department, { department_name: '市场部' })!
  const handler = start.first(category, { category_type: 'sponsor' })!
  const sponsor = { sponsor_id: handler.id, sponsor_name: handler.category_name }
  setDepartmentApprover(start, administrator.user, marketing, [income.approvalCode, expenditure.approvalCode])

  // A seeded generator, so that the numbers are always the same.
  let state = 20
  const random = () => (state = (state * 48271) % 2147483647) / 2147483647
  const pickOne = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!
  /** Returns the fields of a bill with a random amount, account and counterparty. */
  const bill = (
    kind: typeof income,
    book = start,
    [category_name, minAmount, maxAmount, detail]: readonly [string, number, number, string],
  ) => {
    const category_type = kind === income ? 'incometype' : 'expendituretype'
    const { id: category_id, branch_id } = book.first(category, { category_type, category_name })!
    const subcategories = book.all(category, { where: { category_type, parent_id: branch_id } })
    const [anyAccount, bank] = [pickOne(accounts), accounts[1]!]
    // Large amounts are paid through the bank.
    const account = maxAmount > (kind === income ? 10000 : 1000) ? bank : anyAccount
    const party = pickOne(kind === income ? buyers : sellers)
    const money = Math.round((minAmount + random() * (maxAmount - minAmount)) * 10) / 10
    const subcategory = subcategories[Math.trunc(money) % subcategories.length]
    return {
      money,
      date: book.actor.now.slice(0, 10),
      detail,
      ...(kind === income && calculateChargeFields(book, account, money)),
      category_id,
      category_name,
      category_id2: subcategory?.id ?? 0,
      category_name2: subcategory?.category_name ?? '',
      paytype_id: account.id,
      paytype_name: account.paytype_name,
      ...sponsor,
      payee_id: party.id,
      payee_name: party.customer_name,
    }
  }

  for (let ago = 140; ago >= 0; ago--) {
    const book = bookOn(daysAgo(ago))
    if (ago === 0 || random() < 0.75) book.save(income, bill(income, book, pickOne(incomes)))
    if (ago === 0 || random() < 0.55) book.save(expenditure, bill(expenditure, book, pickOne(expenses)))
    const transferOfDay = transfers.find(([transferAgo]) => transferAgo === ago)
    if (transferOfDay) {
      const [, sourceIndex, targetIndex, amount, charge_amount, remark] = transferOfDay
      const [source, target] = [accounts[sourceIndex]!, accounts[targetIndex]!]
      book.save(transfer, {
        paytype_id: source.id,
        paytype_name: source.paytype_name,
        transfer_paytype_id: target.id,
        transfer_paytype_name: target.paytype_name,
        amount,
        charge_amount,
        date: daysAgo(ago),
        remark,
      })
    }
    // Rent and wages are paid on the fifth of each month.
    if (daysAgo(ago).endsWith('-05')) {
      book.save(expenditure, bill(expenditure, book, ['房租水电', 4200, 4600, '店面房租和水电']))
      book.save(expenditure, bill(expenditure, book, ['工资', 18500, 19500, '上月工资']))
    }
  }
  const ofMarketing = { department_id: marketing.id, department_name: marketing.department_name }
  for (const ago of [3, 1, 0]) {
    const book = bookOn(daysAgo(ago))
    book.save(income, { ...bill(income, book, ['服务收入', 600, 2400, '活动布置']), ...ofMarketing })
    if (ago)
      book.save(expenditure, {
        ...bill(expenditure, book, ['业务招待费', 200, 900, '活动餐饮']),
        ...ofMarketing,
      })
  }
  // Bills that were entered twice by mistake, and deleted.
  const book = bookOn(daysAgo())
  const addDeleted = (kind: typeof income, entry: (typeof incomes | typeof expenses)[number]) =>
    book.remove(kind, book.save(kind, { ...bill(kind, book, entry), detail: '重复录入' }).id)
  addDeleted(income, incomes[0])
  addDeleted(expenditure, expenses[2])
}

import type { RecordOf } from '@/common/replies'
import type { FinanceServiceUrl } from '@/shared/services'
import { isSameValue } from '@/common/numbers'
import { type RecordKind, debtKinds, openRecord } from '@/common/recordPages'
import { type State, billState } from '@/components/listItems/listItem'
import { type Row, linkedContract, linkedPurchase, linkedSale } from '@/components/record/linkedDocuments'
import type { LinkedRecord } from '@/components/record/linkedRecords.vue'
import { type Fact, type TapFact, answersOf } from '@/components/record/recordView'
import type { DetailSide } from './detailSides'

/** An income or expense bill as its service tells of it. */
export type Bill = RecordOf<
  typeof FinanceServiceUrl,
  'GetIncomeInfo' | 'GetExpenditureInfo',
  'IncomeInfo' | 'ExpenditureInfo'
>

export const isDeleted = (bill: Bill) => bill.is_recyclebin === 1

export const stateOf = (bill: Bill): State | undefined =>
  bill.revoke_status === 1 ? { text: '撤销待审核', look: 'awaiting' } : billState(bill)

export function deletionText({ relation_type }: Bill, { debt }: DetailSide) {
  if (!(Number(relation_type) > 0)) return '确定删除吗？'
  return `确定删除吗？关联${relation_type === 1 ? debt.name : '账单'}将撤回数据!`
}

/** What can be settled with the bill: its own amount, or less where less is open. */
export const toSettle = ({ money, cancellation_amount }: Bill) =>
  Number(money) > Number(cancellation_amount) ? cancellation_amount : money

const above0 = (value: unknown) => (Number(value) > 0 ? value : '')

/** What the bill says of itself, first what people look for. */
export function rowsOf(bill: Bill, { bill_type, date }: DetailSide): { facts: Fact[]; more: Fact[] } {
  const pettyCash: Fact[] = bill_type ? [['备用金抵扣', bill.petty_cash_list?.[0]?.money ?? '0']] : []
  const usedPettyCash = Number(pettyCash[0]?.[1]) > 0
  const balances = bill.show_balance === 1
  return {
    facts: [
      ['账单日期', bill[date]],
      ['支付账户', bill.paytype_name],
      ['手续费', above0(bill.charge_amount)],
      ...(usedPettyCash ? pettyCash : []),
      ['坏账金额', above0(bill.bad_amount)],
      ['来往单位', bill.payee_name],
      ['子单位', bill.payee_project_name],
      ['经手人', bill.sponsor_name],
      ['关联项目', bill.project_name],
      ['关联部门', bill.department_name],
      ['标签', bill.tags],
      ...answersOf(bill),
    ],
    more: [
      ...(usedPettyCash ? [] : pettyCash),
      ['是否开票', bill.is_need_invoice === 1 ? '是' : '否'],
      ['记账后账户余额', bill.balance, balances && `${bill.balance ?? ''}`], // 0 is one
      ['记账后总余额', bill.total_balance, balances && `${bill.total_balance ?? ''}`],
      ['录入员', bill.user_name],
      ['录入时间', bill.add_time],
      ['更新时间', bill.last_modify_time],
    ],
  }
}

/** The single records behind the bill. */
export function linksOf(bill: Bill): TapFact[] {
  const opens = bill.action_list?.view_relation !== 0
  const madeFrom = (relation_type: number) =>
    opens && isSameValue(bill.relation_type, relation_type) && bill.relation_id
  const links: [label: string, id: unknown, kind: RecordKind][] = [
    ['预收款', bill.prereceivable_id, 'prereceivable'],
    ['预付款', bill.prepayable_id, 'prepayable'],
    ['报销单', madeFrom(2), 'reimbursement'],
    ['备用金', bill.petty_cash_list?.[0]?.id, 'pettyCash'],
    ['委外加工任务', madeFrom(12), 'outTask'],
    ['坏账', bill.bad_id, 'accountBad'],
    ['收入账单', bill.income_id, 'income'],
    ['支出账单', bill.expenditure_id, 'expenditure'],
  ]
  return links
    .filter(([, id]) => Number(id) > 0)
    .map(([label, id, kind]) => ({ label: `关联${label}`, run: () => openRecord(kind, Number(id)) }))
}

/** The lists of records that are linked to the bill, each a section of its own. */
export function linkedTo(bill: Bill, { bill_type, code, debt, owed }: DetailSide) {
  const settled = (each: Row): LinkedRecord => ({
    lines: [
      [`类别: ${each.category_name}`],
      [`本次核销: ${each.cancellation_amount}元`, `日期: ${each.date}`],
      [`${owed}金额: ${each.amount}元`, `${owed}余额: ${each.amount_balance}元`],
      [`详细事项: ${each.remark}`],
    ],
    // Without an id its reader finds it in the list of debts alone.
    open: isSameValue(each.id, 0) ? undefined : () => openRecord(debtKinds[bill_type], each.id),
  })
  const lists: [title: string, list: Row[] | undefined, show: (each: Row) => LinkedRecord][] = [
    [`已核销${debt.name}`, bill.cancellation_list, settled],
    ['关联销售单', bill.sales_list, linkedSale],
    ['计入利润的销售单', bill.sales_profit_list, linkedSale],
    ['关联采购单', bill.purchase_list, linkedPurchase],
    ['关联合同', bill.contract_list, linkedContract(code)],
    ['计入利润的合同', bill.contract_profit_list, linkedContract(code)],
  ]
  return lists.map(([title, list, show]) => ({ title, records: (list ?? []).map(show) }))
}

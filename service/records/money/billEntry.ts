import type { Context } from '../../actions'
import { refuse, round } from '../../core'
import { checkAnswers } from '../basics/answers'
import { payClaim } from './claimPayment'
import { keepPettyCashUse } from './loans'
import type { Settled } from './openDebts'
import { keepPair } from './pairs'
import { refuseHiddenTask } from './taskBills'
import { type Bill, type Side, billSides, expenditure } from './bills'

// What writes income and expense bills: their entry, and the decisions on them.

/** The fields of a bill: as the texts of a request, or as they are. */
export type BillFields = Record<string, unknown>

/**
 * Enters a bill, or changes the one with an `id`. Whatever makes bills ends here: the forms, instalments, timed tasks
 * and documents. It settles the debts that are told, besides those that follow from its fields.
 */
export function enterBill(context: Context, side: Side, fields: BillFields, debts?: Settled[]): Bill {
  const { book } = context
  const { kind } = side
  const old = Number(fields.id) > 0 ? book.get(kind, Number(fields.id), true) : undefined
  // A form says so only where its user has seen what is open, and wants it settled: also by a bill that once did so.
  const isAsked = Number(fields.is_receivablepayable_offset) === 1
  if (isAsked && old?.is_receivablepayable_offset && !old.is_recyclebin)
    book.patch(kind, old.id, { is_receivablepayable_offset: 0 })
  const bill = book.save(
    kind,
    { ...fields, ...completed(fields, old), ...(debts && { is_receivablepayable_offset: 0 }) },
    old?.id,
    {
      serverOnly: {
        settled_list: debts ? settling(debts) : changes(fields, 'payee_id', old) ? [] : undefined,
      },
    },
  )
  if (!bill.paytype_id && !bill.paytype_list.length) refuse('支付账户不能为空')
  if ([bill, ...bill.paytype_list].some(({ charge_amount }) => charge_amount < 0)) refuse('手续费不能小于0')
  refuseHiddenTask(book, kind.name, bill, old)
  if (kind === expenditure)
    if (bill.relation_type === 2) payClaim(book, bill)
    else keepPettyCashUse(book, bill)
  if (old) keepPair(book, side, bill)
  checkAnswers(book, kind, bill)
  return bill
}

/** Who settles debts and may enter no other bill takes no more out of an account as its charge than the bill moves. */
export function boundCharge({ hasRight }: Context, { module }: Side, bill: Bill): void {
  const parts = bill.paytype_list.length ? bill.paytype_list : [bill]
  const isBeyond = parts.some(({ money, charge_amount }) => charge_amount > Math.max(money, 0))
  if (isBeyond && !hasRight(`${module}.add`)) refuse('输入金额不能小于手续费')
}

const settling = (debts: Settled[]) => debts.map((debt) => ({ bad_amount: 0, ...debt, payee_id: 0 }))

const changes = (fields: BillFields, name: 'category_id' | 'payee_id', old?: Bill) =>
  !!old && fields[name] !== undefined && Number(fields[name]) !== old[name]

/** What follows from the fields of a request, and what a request cannot decide by itself. */
function completed(fields: BillFields, old?: Bill) {
  const list: Bill['paytype_list'] = billSides.income.kind.shape.paytype_list.parse(
    fields.paytype_list ?? '',
    'paytype_list',
  )
  // The entry forms send a charge only while there is one; the small editors never do, and leave it as it is.
  const fromForm = fields.is_duplicate_bill_judgment !== undefined
  return {
    // What a bill was made from is said once: it tells what else its money has paid for.
    ...(old && { relation_id: undefined, relation_type: undefined }),
    ...(fromForm && { charge_id: fields.charge_id ?? 0, charge_amount: fields.charge_amount ?? 0 }),
    ...(changes(fields, 'payee_id', old) && {
      is_receivablepayable_offset: fields.is_receivablepayable_offset ?? 0,
    }),
    ...(changes(fields, 'category_id', old) && {
      category_id2: fields.category_id2 ?? 0,
      category_name2: fields.category_name2 ?? '',
    }),
    ...(Number(fields.bad_amount) > 0 && received(fields)),
    ...severalAccounts(fields, list, old),
  }
}

/** The amount of a settled debt, less the part that nobody pays: that part moves no money. */
function received({ money, bad_amount }: BillFields) {
  const left = round(Number(money) - Number(bad_amount))
  if (left < 0) refuse('坏账金额不能大于实收金额')
  return { money: left }
}

const onlyParts = { paytype_id: 0, bad_amount: 0, is_petty_cash_offset: 0 }

/** A bill over several accounts is made of its parts: they have the categories, accounts and charges. */
function severalAccounts(fields: BillFields, list: Bill['paytype_list'], old?: Bill) {
  if (old?.paytype_list.length) {
    if (Number(fields.money ?? old.money) !== old.money) refuse('多账户账单不能修改金额,请删除后重新添加')
    const kept = [...Object.keys(old.paytype_list[0]!), 'paytype_list'].map((name) => [name, undefined])
    return { ...Object.fromEntries(kept), ...onlyParts }
  }
  if (!list.length) return
  if (old) refuse('不能多笔账单更新')
  const sum = (name: 'money' | 'charge_amount') => round(list.reduce((total, each) => total + each[name], 0))
  if (sum('money') !== Number(fields.money)) refuse('账单金额与各账户金额之和不一致')
  // Nothing pays besides the accounts of its parts.
  return { money: sum('money'), charge_amount: sum('charge_amount'), ...onlyParts }
}

import type { Actions, Context } from '../../actions'
import { checkAnswers } from '../categories/attributes'
import {
  Book,
  company as companies,
  date as day,
  money,
  refuse,
  round,
  rows,
  text,
  type Request,
} from '../../books'
import { account } from '../accounts/kinds'
import { billSides, part, type Bill } from './kinds'
import { counterparty } from '../counterparties/kinds'
import { tellOfBill } from '../home/messages'

// What writes income and expense bills: their entry, and their deletion, which takes back all that a save has done.

type Side = (typeof billSides)[keyof typeof billSides]

export const FinanceService: Actions = { ...actions('Income'), ...actions('Expenditure') }

function actions(name: keyof typeof billSides): Actions {
  const side: Side = billSides[name]
  const { kind, module, id, date } = side

  function save({ book }: Context, fields: Request): Bill {
    const old = Number(fields[id]) > 0 ? book.get(kind, fields[id], true) : undefined
    const given = { ...fields, date: fields[date], ...completed(book, fields, old) }
    const bill = book.save(kind, given, old?.id)
    if (!bill.date) refuse('账单日期不能为空')
    // A bill may come out of the recycle bin: its account has gone meanwhile, or its claim was paid again.
    for (const { paytype_id, charge_amount } of [bill, ...bill.paytype_list]) {
      if (paytype_id > 0) book.get(account, paytype_id)
      if (charge_amount < 0) refuse('手续费不能小于0')
    }
    refuseSecondPayment(book, side, bill)
    checkAnswers(book, kind, bill)
    tellOfBill(book, kind, bill)
    return bill
  }

  return {
    [`Save${name}`]: (fields, context) => {
      context.need(module, Number(fields[id]) > 0 ? 'edit' : 'add')
      refuseDuplicate(context, side, fields)
      return { id: save(context, fields).id }
    },

    /** One amount, booked in instalments: a bill for each. */
    [`SaveDivide${name}`]: ({ divide_list, ...common }, context) => {
      context.need(module, 'add')
      const parts = instalments.read(divide_list ?? '', 'divide_list')
      const total = round(parts.reduce((sum, each) => sum + each.money, 0))
      if (!parts.length || total !== Number(common.money)) refuse('分摊总额不相等')
      for (const { money, detail, ...dates } of parts)
        save(context, { ...common, [id]: '', money: `${money}`, detail, [date]: dates[date] })
    },

    [`Delete${name}`]: (fields, { book, need }) => {
      need(module, 'delete')
      book.remove(kind, fields[id])
      tellOfBill(book, kind, book.get(kind, fields[id], true))
    },
  }
}

const instalments = rows({ money, detail: text, income_date: day, expenditure_date: day })
const parts = rows(part)

/** What follows from the fields of a request, and what a request cannot decide by itself. */
function completed(book: Book, fields: Request, old?: Bill) {
  const list = parts.read(fields.paytype_list ?? '', 'paytype_list')
  if (Number(fields.payee_id) > 0) book.get(counterparty, fields.payee_id)

  // The entry forms send a charge only while there is one; the small editors never do, and leave it as it is.
  const fromForm = fields.is_duplicate_bill_judgment !== undefined
  const changes = (name: 'category_id' | 'payee_id') =>
    !!old && fields[name] !== undefined && Number(fields[name]) !== old[name]
  return {
    // Only the service knows what a bill settles.
    settled_list: changes('payee_id') ? [] : undefined,
    petty_cash_list: undefined,
    ...(fromForm && { charge_id: fields.charge_id ?? 0, charge_amount: fields.charge_amount ?? 0 }),
    ...(changes('payee_id') && {
      is_receivablepayable_offset: fields.is_receivablepayable_offset ?? 0,
    }),
    ...(changes('category_id') && {
      category_id2: fields.category_id2 ?? 0,
      category_name2: fields.category_name2 ?? '',
    }),
    ...(Number(fields.bad_amount) > 0 && received(fields)),
    ...severalAccounts(fields, list, old),
  }
}

/** The amount of a settled debt, less the part that nobody pays: that part moves no money. */
function received({ money, bad_amount }: Request) {
  const left = round(Number(money) - Number(bad_amount))
  if (left < 0) refuse('坏账金额不能大于实收金额')
  return { money: left }
}

const onlyParts = { paytype_id: 0, bad_amount: 0, is_petty_cash_offset: 0 }

/** A bill over several accounts is made of its parts: they have the categories, accounts and charges. */
function severalAccounts(fields: Request, list: Bill['paytype_list'], old?: Bill) {
  if (old?.paytype_list.length) {
    if (Number(fields.money ?? old.money) !== old.money) refuse('多账户账单不能修改金额,请删除后重新添加')
    const kept = [...Object.keys(part), 'paytype_list'].map((name) => [name, undefined])
    return { ...Object.fromEntries(kept), ...onlyParts }
  }
  if (!list.length) return
  if (old) refuse('不能多笔账单更新')
  const sum = (name: 'money' | 'charge_amount') => round(list.reduce((total, each) => total + each[name], 0))
  if (sum('money') !== Number(fields.money)) refuse('账单金额与各账户金额之和不一致')
  // Nothing pays besides the accounts of its parts.
  return { money: sum('money'), charge_amount: sum('charge_amount'), ...onlyParts }
}

/** An expense claim is paid once. */
function refuseSecondPayment(book: Book, { kind }: Side, { relation_id, relation_type }: Bill): void {
  const paid = { relation_id, relation_type, audit_status: [1, 3] }
  if (relation_id && relation_type === 2 && book.total(kind, { where: paid }).count > 1)
    refuse('该报销单已转为支出')
}

/** By which fields a company may want bills compared, in the order of their codes. The amount always counts. */
const criteria = [
  'money',
  'date',
  'payee_id',
  'paytype_id',
  'project_id',
  'department_id',
  'sponsor_id',
  'category_id',
] as const

/** Refuses a new bill that looks like one entered before, and names those; the app asks whether it is meant. */
function refuseDuplicate({ db, company, book }: Context, { kind, id, date }: Side, fields: Request): void {
  if (fields.is_duplicate_bill_judgment !== '1' || Number(fields[id]) > 0) return
  const settings = new Book(db, 0, company.actor).get(companies, company.id)
  if (!settings.is_duplicate_bill_judgment) return
  const codes = ['0', ...settings.duplicate_bill_judgment.split(',')]
  const given: Request = { ...fields, date: fields[date] }
  const where = Object.fromEntries(
    criteria.filter((_, code) => codes.includes(`${code}`)).map((name) => [name, given[name] || 0]),
  )
  const { rows, count } = book.list(kind, { where, page: {} })
  if (count)
    refuse('已有相似的账单', {
      DuplicateRecordCount: count,
      DuplicateBillList: rows.map(({ id, date, money, paytype_name, sponsor_name, detail }) => ({
        id,
        date,
        amount: money,
        paytype_name,
        sponsor_name,
        detail,
      })),
    })
}

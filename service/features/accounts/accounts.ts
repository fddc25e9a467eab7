import { type Actions, signedInAction, actionWithRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  balance,
  toReply,
  formatAmount,
  formatAmounts,
} from '../../core'
import { account, chargeRule } from '../../records/basics/accounts'
import { chargeRules } from '../../records/basics/payTypes'

export const FinanceService = {
  GetPayTypeList: actionWithRight(['total_flow.show', 'payment_account.show'], (fields, { book }) => {
    const moved = movedMoney(book, fields)
    const rules = chargeRules(book)
    // Without paging every account comes at once.
    const page = { pageSize: fields.pageSize ?? '10000', pageIndex: fields.pageIndex }
    const { rows, count, initial_balance } = book.list(account, {
      order: 'sort_id',
      page,
      sum: ['initial_balance'],
    })
    return {
      PayTypeList: rows.map((each) => ({
        paytype_id: each.id,
        paytype_name: each.paytype_name,
        balance: formatAmount(balanceOf(moved.filter(({ item }) => item === each.id))),
        balance_initial: formatAmount(each.initial_balance),
        charge_name: rules.get(each.charge_id)?.charge_name ?? '',
      })),
      RecordCount: count,
      total_balance: formatAmount(balanceOf(moved)),
      total_balance_init: formatAmount(initial_balance),
      ...flowTotals(moved, transferred(book, fields)),
    }
  }),

  GetPayTypeInfo: actionWithRight('payment_account.show', ({ paytype_id }, { book }) => {
    const info = book.get(account, paytype_id)
    const amount_balance = formatAmount(balance(book, 'account', { item: info.id }).amount)
    return {
      PayTypeInfo: { ...toReply(account, info), balance: formatAmount(info.initial_balance), amount_balance },
    }
  }),

  SavePayType: actionWithRight('payment_account.add', (fields, { book }) => {
    const { category_id = 0, category_name: paytype_name, sort_id, bank, account_name, bank_account } = fields
    const details = { paytype_name, sort_id, bank, account_name, bank_account }
    // The initial balance of an account that stands is raised and lowered by an action of its own.
    const initial_balance = Number(category_id) > 0 ? undefined : fields.balance
    return { id: book.save(account, { ...details, initial_balance }, category_id).id }
  }),

  GetPayTypeChargeList: signedInAction((fields, { book }) => {
    const { rows, count } = book.list(chargeRule, { order: 'id', page: fields })
    return { PayTypeChargeList: rows.map((rule) => toReply(chargeRule, rule)), RecordCount: count }
  }),

  GetPayTypeChargeInfo: signedInAction(({ charge_id }, { book, hasRight }) => {
    const rule = book.get(chargeRule, charge_id)
    const action_list = allowedActions(
      book,
      chargeRule,
      rule,
      () => hasRight('payment_account.add'),
      'payment_account',
    )
    return { PayTypeChargeInfo: { ...toReply(chargeRule, rule), action_list } }
  }),

  SavePayTypeCharge: actionWithRight('payment_account.add', (fields, { book, user }) => {
    const { id } = book.save(chargeRule, { ...fields, user_name: user.real_name }, fields.charge_id)
    return { id }
  }),

  DeletePayTypeCharge: actionWithRight('payment_account.add', ({ charge_id }, { book }) => {
    book.remove(chargeRule, charge_id)
  }),

  GetPayTypeChargeId: signedInAction(({ paytype_id }, { book }) => {
    const found = book.find(account, paytype_id)
    const charge_info = book.find(chargeRule, found?.charge_id)
    return { revision: found?.revision, charge_id: charge_info?.id ?? 0, charge_info: charge_info ?? '' }
  }),

  SavePayTypeChargeSetting: actionWithRight('payment_account.add', ({ paytype_id, charge_id }, { book }) => {
    if (Number(charge_id) > 0) book.get(chargeRule, charge_id)
    book.patchAsUser(account, paytype_id, { charge_id })
  }),
} satisfies Actions

/** What one kind of flow moved into an account, out of it (below 0) and took off as charges. */
interface Moved {
  item: number
  flow: number
  incoming: number
  outgoing: number
  charge: number
}

/** Where a question finds the money of all accounts, or that of a period and of what one person handled. */
function moneyIn({ start_time, end_time, sponsor_id }: RequestFields) {
  const handled = Number(sponsor_id) > 0
  return {
    from: `from effects where book = @book and ledger = 'account' and date >= @from and date <= @to || '~'
      ${handled ? 'and exists (select 1 from records where id = record and sponsor_id = @sponsor)' : ''}`,
    values: {
      from: start_time || '',
      to: end_time || '9999',
      ...(handled && { sponsor: Number(sponsor_id) }),
    },
  }
}

function movedMoney(book: Book, fields: RequestFields): Moved[] {
  const { from, values } = moneyIn(fields)
  return book.query(
    `select item, flow, yuan(total(max(amount, 0))) as incoming, yuan(total(min(amount, 0))) as outgoing,
       yuan(total(charge)) as charge ${from} group by item, flow`,
    values,
  )
}

type Transferred = Record<'total_transfer_in_amount' | 'total_transfer_out_amount', number>
/** What has come from accounts that the user doesn't see, and gone there. All other transfers change no sum. */
function transferred(book: Book, fields: RequestFields): Transferred {
  if (!book.isRestricted) return { total_transfer_in_amount: 0, total_transfer_out_amount: 0 }
  const { from, values } = moneyIn(fields)
  const [sums] = book.query<Transferred>(
    `select yuan(total(max(moved, 0))) as total_transfer_in_amount,
       yuan(-total(min(moved, 0))) as total_transfer_out_amount
     from (select sum(amount) as moved ${from} and flow in (9, 10) group by record)`,
    values,
  )
  return sums!
}

const balanceOf = (moved: Moved[]) =>
  moved.reduce((sum, { incoming, outgoing, charge }) => sum + incoming + outgoing - charge, 0)

/** What came in and went out over all accounts. A bill below 0 counts on the other side. */
function flowTotals(moved: Moved[], others: Transferred) {
  const bills = (flow: number, sign: 1 | -1) => {
    const all = moved.filter((each) => each.flow === flow)
    const incoming = all.reduce((sum, each) => sum + each.incoming, 0)
    const outgoing = all.reduce((sum, each) => sum + each.outgoing, 0)
    return sign > 0 ? { plus: incoming, minus: outgoing } : { plus: -outgoing, minus: -incoming }
  }
  const into = { income: bills(1, 1), prereceivable: bills(3, 1), investment: bills(5, 1) }
  const outOf = {
    expenditure: bills(2, -1),
    prepayable: bills(4, -1),
    loan: bills(7, -1),
    petty_cash: bills(8, -1),
  }
  const net = ({ plus, minus }: { plus: number; minus: number }) => plus + minus
  const sum = (sides: object, part: 'plus' | 'minus') =>
    Object.values(sides).reduce((all: number, side) => all + side[part], 0)
  const bonus = net(bills(6, -1))
  const charge = moved.reduce((all, each) => all + each.charge, 0)
  const sums = {
    ...others,
    total_in_amount:
      sum(into, 'plus') - sum(outOf, 'minus') + net(bills(11, 1)) + others.total_transfer_in_amount,
    total_out_amount:
      sum(outOf, 'plus') - sum(into, 'minus') + bonus + charge + others.total_transfer_out_amount,
    total_income_amount: net(into.income),
    total_prereceivable_amount: net(into.prereceivable),
    total_investment_amount: net(into.investment),
    total_expense_amount: net(outOf.expenditure),
    total_prepayable_amount: net(outOf.prepayable),
    total_bonus_amount: bonus,
    total_loan_amount: net(outOf.loan),
    total_petty_cash_amount: net(outOf.petty_cash),
    total_charge_amount: charge,
    ...Object.fromEntries(
      Object.entries({ ...into, ...outOf }).flatMap(([name, { plus, minus }]) => [
        [`${name}_amount_plus`, plus],
        [`${name}_amount_minus`, minus],
      ]),
    ),
  }
  return { ...formatAmounts(sums), has_minus_bill: sum(into, 'minus') + sum(outOf, 'minus') < 0 ? 1 : 0 }
}

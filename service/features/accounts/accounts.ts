import { accountFlows } from '../../../src/shared/moneyFlows'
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
import { account, chargeRule } from '../../records/masterData/accounts'
import { chargeRulesById } from '../../records/masterData/accountList'

export const FinanceService = {
  GetPayTypeList: actionWithRight(['total_flow.show', 'payment_account.show'], (fields, { book }) => {
    const movements = sumMovements(book, fields)
    const rules = chargeRulesById(book)
    // Requests without paging get all accounts.
    const page = { pageSize: fields.pageSize ?? '10000', pageIndex: fields.pageIndex }
    const { rows, count, initial_balance } = book.list(account, {
      order: 'sort_id',
      page,
      sum: ['initial_balance'],
    })
    return {
      PayTypeList: rows.map((row) => ({
        paytype_id: row.id,
        paytype_name: row.paytype_name,
        balance: formatAmount(movementsBalance(movements.filter(({ item }) => item === row.id))),
        balance_initial: formatAmount(row.initial_balance),
        charge_name: rules.get(row.charge_id)?.charge_name ?? '',
      })),
      RecordCount: count,
      total_balance: formatAmount(movementsBalance(movements)),
      total_balance_init: formatAmount(initial_balance),
      ...calculateFlowTotals(movements, sumHiddenTransfers(book, fields)),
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
    // The form sends an account with the field names of a category.
    const { category_id: accountId = 0, category_name: paytype_name } = fields
    const { sort_id, bank, account_name, bank_account } = fields
    // The initial balance of an existing account is changed by `SavePayTypeBalance`.
    const initial_balance = Number(accountId) > 0 ? undefined : fields.balance
    const saved = book.save(
      account,
      { paytype_name, sort_id, bank, account_name, bank_account, initial_balance },
      accountId,
    )
    return { id: saved.id }
  }),

  GetPayTypeChargeList: signedInAction((fields, { book }) => {
    const { rows, count } = book.list(chargeRule, { order: 'id', page: fields })
    return { PayTypeChargeList: rows.map((rule) => toReply(chargeRule, rule)), RecordCount: count }
  }),

  GetPayTypeChargeInfo: signedInAction(({ charge_id }, { book, hasRight }) => {
    const rule = book.get(chargeRule, charge_id)
    // Users who can add accounts can also change and delete charge rules.
    const canChangeRules = () => hasRight('payment_account.add')
    const action_list = allowedActions(book, chargeRule, rule, canChangeRules, 'payment_account')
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
    const payAccount = book.find(account, paytype_id)
    const charge_info = book.find(chargeRule, payAccount?.charge_id)
    return {
      revision: payAccount?.revision,
      charge_id: charge_info?.id ?? 0,
      charge_info: charge_info ?? ('' as const),
    }
  }),

  SavePayTypeChargeSetting: actionWithRight('payment_account.add', ({ paytype_id, charge_id }, { book }) => {
    if (Number(charge_id) > 0) book.get(chargeRule, charge_id)
    book.patchAsUser(account, paytype_id, { charge_id })
  }),
} satisfies Actions

/** Sums of one type of movement in one account: incoming, outgoing (below 0) and handling charges. */
interface AccountMovement {
  /** Id of the account. */
  item: number
  flow: number
  incoming: number
  outgoing: number
  charge: number
}

/**
 * Returns the SQL `from` and `where` clauses, with their values, for the movements of all accounts in a period. With
 * `sponsor_id`, only for records of this handler.
 */
function movementsQuery({ start_time, end_time, sponsor_id }: RequestFields) {
  const hasHandler = Number(sponsor_id) > 0
  return {
    from: `from effects where book = @book and ledger = 'account' and date >= @from and date <= @to || '~'
      ${hasHandler ? 'and exists (select 1 from records where id = record and sponsor_id = @sponsor)' : ''}`,
    values: {
      from: start_time || '',
      to: end_time || '9999',
      ...(hasHandler && { sponsor: Number(sponsor_id) }),
    },
  }
}

function sumMovements(book: Book, fields: RequestFields): AccountMovement[] {
  const { from, values } = movementsQuery(fields)
  return book.query(
    `select item, flow, yuan(total(max(amount, 0))) as incoming, yuan(total(min(amount, 0))) as outgoing,
       yuan(total(charge)) as charge ${from} group by item, flow`,
    values,
  )
}

type TransferTotals = Record<'total_transfer_in_amount' | 'total_transfer_out_amount', number>
/**
 * Sums the transfers from and to accounts that the user can't see. Transfers between visible accounts don't change the
 * totals.
 */
function sumHiddenTransfers(book: Book, fields: RequestFields): TransferTotals {
  if (!book.isRestricted) return { total_transfer_in_amount: 0, total_transfer_out_amount: 0 }
  const { from, values } = movementsQuery(fields)
  const [sums] = book.query<TransferTotals>(
    `select yuan(total(max(moved, 0))) as total_transfer_in_amount,
       yuan(-total(min(moved, 0))) as total_transfer_out_amount
     from (select sum(amount) as moved ${from} and flow in (${accountFlows.transferIn}, ${accountFlows.transferOut}) group by record)`,
    values,
  )
  return sums!
}

const movementsBalance = (movements: AccountMovement[]) =>
  movements.reduce((sum, { incoming, outgoing, charge }) => sum + incoming + outgoing - charge, 0)

/** Calculates the income and expenses over all accounts. Bills below 0 count on the other side. */
function calculateFlowTotals(movements: AccountMovement[], transfers: TransferTotals) {
  /** Sums a type of movement: `plus` the bills above 0, `minus` those below 0, such as refunds. */
  const totalsOfFlow = (flow: number, side: 'income' | 'expense') => {
    const movementsOfFlow = movements.filter((movement) => movement.flow === flow)
    const incoming = movementsOfFlow.reduce((sum, movement) => sum + movement.incoming, 0)
    const outgoing = movementsOfFlow.reduce((sum, movement) => sum + movement.outgoing, 0)
    return side === 'income' ? { plus: incoming, minus: outgoing } : { plus: -outgoing, minus: -incoming }
  }
  const inflows = {
    income: totalsOfFlow(accountFlows.income, 'income'),
    prereceivable: totalsOfFlow(accountFlows.advanceReceived, 'income'),
    investment: totalsOfFlow(accountFlows.investment, 'income'),
  }
  const outflows = {
    expenditure: totalsOfFlow(accountFlows.expense, 'expense'),
    prepayable: totalsOfFlow(accountFlows.advancePaid, 'expense'),
    loan: totalsOfFlow(accountFlows.loan, 'expense'),
    petty_cash: totalsOfFlow(accountFlows.pettyCash, 'expense'),
  }
  const net = ({ plus, minus }: { plus: number; minus: number }) => plus + minus
  const sum = (sides: object, part: 'plus' | 'minus') =>
    Object.values(sides).reduce((total: number, side) => total + side[part], 0)
  const bonus = net(totalsOfFlow(accountFlows.dividend, 'expense'))
  const charge = movements.reduce((total, movement) => total + movement.charge, 0)
  const sums = {
    ...transfers,
    total_in_amount:
      sum(inflows, 'plus') -
      sum(outflows, 'minus') +
      net(totalsOfFlow(accountFlows.openingBalance, 'income')) +
      transfers.total_transfer_in_amount,
    total_out_amount:
      sum(outflows, 'plus') - sum(inflows, 'minus') + bonus + charge + transfers.total_transfer_out_amount,
    total_income_amount: net(inflows.income),
    total_prereceivable_amount: net(inflows.prereceivable),
    total_investment_amount: net(inflows.investment),
    total_expense_amount: net(outflows.expenditure),
    total_prepayable_amount: net(outflows.prepayable),
    total_bonus_amount: bonus,
    total_loan_amount: net(outflows.loan),
    total_petty_cash_amount: net(outflows.petty_cash),
    total_charge_amount: charge,
    ...Object.fromEntries(
      Object.entries({ ...inflows, ...outflows }).flatMap(([name, { plus, minus }]) => [
        [`${name}_amount_plus`, plus],
        [`${name}_amount_minus`, minus],
      ]),
    ),
  }
  return {
    ...formatAmounts(sums),
    has_minus_bill: sum(inflows, 'minus') + sum(outflows, 'minus') < 0 ? 1 : 0,
  }
}

import { billRelationTypes } from '../../../src/shared/bills'
import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, type Right, refuse, formatAmount } from '../../core'
import { offsetAdvances } from '../../records/money/advanceSides'
import { advanceTypes } from '../../records/money/advances'
import { settlementSides } from '../../records/money/billSettlement'
import { billSides } from '../../records/money/bills'
import { sortOwnerFirst } from '../../records/money/offsetOwner'
import { canSeeBalance, counterpartyBalance } from '../../records/money/counterpartyBalances'
import { type SettledDebt, parseSettledDebts, sumSettledDebts } from '../../records/money/openDebts'
import { settleDebts } from './receipts'

// Offsets of two balances with one counterparty. If a debt is settled, a bill is created, and an advance can pay it in place
// of an account.

/** Creates an action that needs two rights, one for each side of the offset. */
const actionWithTwoRights = <Reply extends object>(
  first: Right,
  second: Right,
  run: (fields: RequestFields, context: Context) => Reply,
) =>
  actionWithRight(first, (fields, context) => {
    context.requireRight(second)
    return run(fields, context)
  })

/** Parses the debts that one side of the offset settles. Refuses them if they don't add up to the amount. */
function parseDebts(fields: RequestFields, suffix: '' | '2' = ''): SettledDebt[] {
  const debts = parseSettledDebts(fields[`cancellation_ids${suffix}`], fields[`cancellation_amount${suffix}`])
  if (!debts.length) refuse('请选择来往单位账单')
  if (sumSettledDebts(debts) !== Number(fields.amount))
    refuse(suffix ? '核销应收款预核销应付款金额不相等' : '输入金额不等于核销金额')
  return debts
}

/**
 * Converts the request to the fields of a bill. Links to other records and handling charges are removed, since an offset has
 * none.
 */
const toBillFields = ({ amount: money, ...fields }: RequestFields) => ({
  ...fields,
  id: 0,
  money,
  relation_id: 0,
  relation_type: billRelationTypes.none,
  bad_amount: 0,
  charge_id: 0,
  charge_amount: 0,
})

const categoryFields = (fields: RequestFields, side: 'income' | 'expenditure') => ({
  category_id: fields[`${side}_category_id`],
  category_name: fields[`${side}_category_name`],
  category_id2: fields[`${side}_category_id2`],
  category_name2: fields[`${side}_category_name2`],
})

/** Creates the handler of an offset in which an advance pays debts of its counterparty. */
const payDebtsFromAdvance = (side: 'income' | 'expenditure') => (fields: RequestFields, context: Context) => {
  const account = { paytype_id: settlementSides[side].advance.account, advance_type: advanceTypes.goods }
  const bill = { ...toBillFields(fields), ...account }
  return { id: settleDebts(context, billSides[side], bill, parseDebts(fields)).id }
}

export const FinanceService = {
  PreReceivable_HG_Receivable: actionWithTwoRights(
    'prereceivable_list.add',
    'receivable_list.add',
    payDebtsFromAdvance('income'),
  ),

  PrePayable_HG_Payable: actionWithTwoRights(
    'prepayable_list.add',
    'payable_list.add',
    payDebtsFromAdvance('expenditure'),
  ),

  PreReceivable_HG_PrePayable: actionWithTwoRights(
    'prereceivable_list.add',
    'prepayable_list.add',
    (fields, context) => {
      const { amount, paytype_id: _, paytype_name: __, ...advanceFields } = fields
      const offset = { ...advanceFields, id: 0, amount: Number(amount) }
      return { id: offsetAdvances(context, offset).id }
    },
  ),

  Receivable_HG_Payable: actionWithTwoRights('receivable_list.add', 'payable_list.add', (fields, context) => {
    if (!(Number(fields.paytype_id) > 0)) refuse('支付账户不能为空')
    const toOffsetBill = (name: 'income' | 'expenditure', suffix: '' | '2') => ({
      kind: billSides[name].kind,
      side: billSides[name],
      bill: { ...toBillFields(fields), ...categoryFields(fields, name) },
      debts: parseDebts(fields, suffix),
    })
    // The first bill owns the second, so that both are approved and deleted together.
    const [first, second] = sortOwnerFirst(
      context.book,
      [toOffsetBill('income', ''), toOffsetBill('expenditure', '2')],
      fields,
    )
    const firstBill = settleDebts(context, first.side, first.bill, first.debts)
    const settled_list = second.debts.map((debt) => ({ ...debt, payee_id: 0, bad_amount: 0 }))
    context.book.replaceOwned(firstBill, second.kind, [second.bill], { settled_list })
    return { id: firstBill.id }
  }),

  /**
   * Returns how much can be offset: the smaller of two balances. Requests for offsets between advances have no `op_type`.
   */
  GetPayeeHGAmount: actionWithRight(
    offsetRight,
    ({ op_type = 'prereceivable_hg_prepayable', payee_id }, context) => ({
      amount: formatAmount(
        canSeeBalance(context, op_type)
          ? counterpartyBalance(context.book, op_type, Number(payee_id) || 0)
          : 0,
      ),
    }),
  ),
} satisfies Actions

/** Returns the right that the user needs for an offset of two balances. */
function offsetRight({ op_type }: RequestFields): Right {
  if (!op_type) return 'prereceivable_list.add'
  return op_type === 'prepayable_hg_payable' ? 'payable_list.add' : 'receivable_list.add'
}

import { type Actions, type Context, actionWithRight } from '../../actions'
import { type RequestFields, type Right, refuse, formatAmount } from '../../core'
import { offsetAdvances } from '../../records/money/advanceUse'
import { billSides } from '../../records/money/bills'
import { inOrderOfApproval } from '../../records/money/halves'
import { maySee, openBalance } from '../../records/money/openBalances'
import { type Settled, chosenDebts, sumOf } from '../../records/money/openDebts'
import { settleDebts } from './receipts'

// Two balances with one counterparty, set off against each other. Where a debt is settled so, a bill does it, and what
// was paid in advance stands in the place of its account.

/** Both sides of an offset have to be open to whoever makes it. */
const needsBoth = <Reply extends object>(
  first: Right,
  second: Right,
  run: (fields: RequestFields, context: Context) => Reply,
) =>
  actionWithRight(first, (fields, context) => {
    context.requireRight(second)
    return run(fields, context)
  })

/** The debts that one side of an offset settles: they come to its amount. */
function settled(fields: RequestFields, which: '' | '2' = ''): Settled[] {
  const debts = chosenDebts(fields[`cancellation_ids${which}`], fields[`cancellation_amount${which}`])
  if (!debts.length) refuse('请选择来往单位账单')
  if (sumOf(debts) !== Number(fields.amount))
    refuse(which ? '核销应收款预核销应付款金额不相等' : '输入金额不等于核销金额')
  return debts
}

/** What a request says of the bill: its links and charges are none of an offset's. */
const billOf = ({ amount: money, ...fields }: RequestFields) => ({
  ...fields,
  id: 0,
  money,
  relation_id: 0,
  relation_type: 0,
  bad_amount: 0,
  charge_id: 0,
  charge_amount: 0,
})

const filedUnder = (fields: RequestFields, side: 'income' | 'expenditure') => ({
  category_id: fields[`${side}_category_id`],
  category_name: fields[`${side}_category_name`],
  category_id2: fields[`${side}_category_id2`],
  category_name2: fields[`${side}_category_name2`],
})

export const FinanceService = {
  PreReceivable_HG_Receivable: needsBoth(
    'prereceivable_list.add',
    'receivable_list.add',
    (fields, context) => {
      const account = { paytype_id: -1, paytype_name: '预收账户', advance_type: 0 }
      return {
        id: settleDebts(context, billSides.income, { ...billOf(fields), ...account }, settled(fields)).id,
      }
    },
  ),

  PrePayable_HG_Payable: needsBoth('prepayable_list.add', 'payable_list.add', (fields, context) => {
    const account = { paytype_id: -2, paytype_name: '预付账户', advance_type: 0 }
    return {
      id: settleDebts(context, billSides.expenditure, { ...billOf(fields), ...account }, settled(fields)).id,
    }
  }),

  PreReceivable_HG_PrePayable: needsBoth(
    'prereceivable_list.add',
    'prepayable_list.add',
    (fields, context) => {
      const { amount, paytype_id: _, paytype_name: __, ...more } = fields
      const offset = { ...more, id: 0, amount: Number(amount) }
      return { id: offsetAdvances(context, offset).id }
    },
  ),

  Receivable_HG_Payable: needsBoth('receivable_list.add', 'payable_list.add', (fields, context) => {
    if (!(Number(fields.paytype_id) > 0)) refuse('支付账户不能为空')
    const half = (name: 'income' | 'expenditure', which: '' | '2') => ({
      kind: billSides[name].kind,
      side: billSides[name],
      bill: { ...billOf(fields), ...filedUnder(fields, name) },
      debts: settled(fields, which),
    })
    const halves = inOrderOfApproval(context.book, [half('income', ''), half('expenditure', '2')], fields)
    const [first, second] = halves
    const saved = settleDebts(context, first.side, first.bill, first.debts)
    const settled_list = second.debts.map((debt) => ({ ...debt, payee_id: 0, bad_amount: 0 }))
    context.book.setOwned(saved, second.kind, [second.bill], { settled_list })
    return { id: saved.id }
  }),

  /** How much can be set off: the smaller of two balances. The offset of two advances names no kind. */
  GetPayeeHGAmount: actionWithRight(
    ({ op_type }) =>
      op_type === 'prepayable_hg_payable'
        ? 'payable_list.add'
        : op_type
          ? 'receivable_list.add'
          : 'prereceivable_list.add',
    ({ op_type = 'prereceivable_hg_prepayable', payee_id }, context) => ({
      amount: formatAmount(
        maySee(context, op_type) ? openBalance(context.book, op_type, Number(payee_id) || 0) : 0,
      ),
    }),
  ),
} satisfies Actions

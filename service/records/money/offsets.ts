import { debtSideCodes } from '../../../src/shared/debts'
import {
  type Effect,
  attachments,
  balance,
  int,
  date,
  idOf,
  defineKind,
  defineLedger,
  money,
  refuse,
  rows,
  text,
  formatAmount,
} from '../../core'
import { accountingDimensions } from '../masterData/accountingDimensions'
import { type DebtSide, debtReference, debtFlows, debtSides } from './debts'
import { findOpenDebts, requireWithinOpenAmounts, sumSettledDebts } from './openDebts'

// Two ways to settle debts without money: write-offs, and offsets of a credit (a debt below 0) against other debts.

/** Amount of a debt that credit offsets have settled. `item` is the debt. For a credit, the amount used up, below 0. */
defineLedger('setOff')

/** Returns the side for its code in requests and records: payables for 2, else receivables. */
export const debtSideByCode = (code: number | string | undefined): DebtSide =>
  Number(code) === debtSideCodes.payable ? debtSides.payable : debtSides.receivable

/** A write-off: parts of one or more debts that will never be paid. */
export const accountBad = defineKind(
  'accountBad',
  {
    bad_type: int,
    amount: money,
    date,
    remark: text,
    ...accountingDimensions,
    settled_list: rows({ id: debtReference, money }),
    attach_list: attachments,
  },
  {
    title: '坏账',
    dataset: 'offset',
    type: 'bad_type',
    required: {
      payee_id: '请选择来往单位',
      settled_list: '请选择来往单位账单',
      date: '账单日期不能为空',
    },
    searchFields: ['remark', 'payee_name'],
    deriveFields({ id, bad_type, payee_id, settled_list }, book) {
      const { ledger, kind } = debtSideByCode(bad_type)
      requireWithinOpenAmounts(book, kind.title, findOpenDebts(book, ledger, payee_id, id), settled_list)
      return { amount: sumSettledDebts(settled_list) }
    },
    effects: ({ bad_type, payee_id: party, settled_list }) =>
      settled_list.map(({ id: item, money }) => ({
        ledger: debtSideByCode(bad_type).ledger,
        item,
        party,
        amount: -money,
        flow: debtFlows.writtenOff,
      })),
  },
)

/** An offset of a credit (a debt below 0) against other debts of the same counterparty. */
export const creditOffset = defineKind(
  'creditOffset',
  {
    cancellation_type: int,
    credit_id: debtReference,
    /** Doesn't prevent the deletion of the counterparty, because its debts do. */
    payee_id: idOf('counterparty', { isWeak: true }),
    payee_name: text,
    settled_list: rows({ id: debtReference, money }),
  },
  {
    title: '负数对冲',
    dataset: 'offset',
    type: 'cancellation_type',
    deriveFields({ id, cancellation_type, credit_id, payee_id, settled_list }, book) {
      const { ledger, kind } = debtSideByCode(cancellation_type)
      // The balance of a credit is below 0. What is left of it without this offset can be used.
      const availableCredit = -balance(book, ledger, { item: credit_id, without: id }).amount
      if (sumSettledDebts(settled_list) > availableCredit)
        refuse(`对冲金额不能大于可对冲总额${formatAmount(Math.max(availableCredit, 0))}`)
      requireWithinOpenAmounts(book, kind.title, findOpenDebts(book, ledger, payee_id, id), settled_list)
      return {}
    },
    effects({ cancellation_type, credit_id, payee_id: party, settled_list }): Effect[] {
      const { ledger } = debtSideByCode(cancellation_type)
      // The debts decrease, and the credit increases towards 0 by the same sum.
      const creditRow = { id: credit_id, money: -sumSettledDebts(settled_list) }
      return [...settled_list, creditRow].flatMap(({ id: item, money }) => [
        { ledger, item, party, amount: -money, flow: debtFlows.paid },
        { ledger: 'setOff', item, amount: money },
      ])
    },
  },
)

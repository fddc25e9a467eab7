import {
  type Effect,
  type StoredRecord,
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
import { concerning } from '../basics/concerning'
import { type DebtSide, aDebt, debtFlows, debtSides } from './debts'
import { inOrder, openDebts, refuseBeyond, sumOf } from './openDebts'

// What settles debts without money: a write-off, and a credit that is set off against what else is owed.

/** Item is a debt: how much of it was set off so. Of a credit that is below 0, as all that settles it. */
defineLedger('setOff')

/** The side that requests and records know by a code: 1 receivables, 2 payables. */
export const sideOf = (code: number | string | undefined): DebtSide =>
  Number(code) === 2 ? debtSides.payable : debtSides.receivable

/** Amounts of debts that nobody will pay any more. */
export const accountBad = defineKind(
  'accountBad',
  {
    bad_type: int,
    amount: money,
    date,
    remark: text,
    ...concerning,
    settled_list: rows({ id: aDebt, money }),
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
      const { ledger, kind } = sideOf(bad_type)
      refuseBeyond(book, kind.title, openDebts(book, ledger, payee_id, id), settled_list)
      return { amount: sumOf(settled_list) }
    },
    effects: ({ bad_type, payee_id: party, settled_list }) =>
      settled_list.map(({ id: item, money }) => ({
        ledger: sideOf(bad_type).ledger,
        item,
        party,
        amount: -money,
        flow: debtFlows.writtenOff,
      })),
  },
)
export type AccountBad = StoredRecord<(typeof accountBad)['shape']>

/** A debt below 0 and those that it was set off against: what they lose, it gains. */
export const creditOffset = defineKind(
  'creditOffset',
  {
    cancellation_type: int,
    credit_id: aDebt,
    payee_id: idOf('counterparty'),
    payee_name: text,
    /** 1: as much of the credit as there is, whenever it takes effect: first of this debt, then in the usual order. */
    is_automatic: int,
    first_id: int,
    settled_list: rows({ id: aDebt, money }),
  },
  {
    title: '负数对冲',
    dataset: 'offset',
    type: 'cancellation_type',
    deriveFields(offset, book) {
      const { id, cancellation_type, credit_id, payee_id, is_automatic, first_id, settled_list } = offset
      const { ledger, kind } = sideOf(cancellation_type)
      const credit = -balance(book, ledger, { item: credit_id, without: id }).amount
      const open = openDebts(book, ledger, payee_id, id)
      if (is_automatic) {
        const isFirst = (debt: { id: number }) => debt.id === first_id
        const ordered = [...open.filter(isFirst), ...open.filter((debt) => !isFirst(debt))]
        return { settled_list: inOrder(ordered, Math.max(credit, 0)) }
      }
      const sum = sumOf(settled_list)
      if (sum > credit) refuse(`对冲金额不能大于可对冲总额${formatAmount(Math.max(credit, 0))}`)
      refuseBeyond(book, kind.title, open, settled_list)
      return {}
    },
    effects({ cancellation_type, credit_id, payee_id: party, settled_list }): Effect[] {
      const { ledger } = sideOf(cancellation_type)
      const taken = { id: credit_id, money: -sumOf(settled_list) }
      return [...settled_list, taken].flatMap(({ id: item, money }) => [
        { ledger, item, party, amount: -money, flow: debtFlows.paid },
        { ledger: 'setOff', item, amount: money },
      ])
    },
  },
)

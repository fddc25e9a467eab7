import { expect, test } from 'vitest'
import { balance } from '../../books'
import { openCompany } from '../../testing'
import { account } from '../accounts/kinds'
import { category } from '../categories/kinds'
import { counterparty } from '../counterparties/kinds'

// Both sides answer alike; what they call things is told here once more, as the app knows it.
const sides = {
  prereceivable: {
    save: 'SavePreReceivable',
    id: 'prereceivableId',
    types: ['pre_receive', 'refund_pre_receive', 'refund_pre_receive_consume', 'borrow', 'pay_loan_consume'],
    bill: 'incometype',
    into: 1,
  },
  prepayable: {
    save: 'SavePrePayable',
    id: 'prepayableId',
    types: ['pre_pay', 'refund_pre_pay', 'refund_pre_pay_consume', 'lend', 'receive_loan_consume'],
    bill: 'expendituretype',
    into: -1,
  },
} as const

function open(name: keyof typeof sides) {
  const opened = openCompany()
  const { book, ask } = opened
  const side = sides[name]
  const party = book.first(counterparty)!.id
  const paytype_id = book.save(account, { paytype_name: '现金', initial_balance: 1000 }).id
  const category_id = book.first(category, { category_type: side.bill })!.id
  const save = (add_type: string, amount: number, more = {}) =>
    ask(`FinanceService.${side.save}`, {
      add_type,
      amount,
      date: '2026-03-10',
      payee_id: party,
      paytype_id,
      ...more,
    })
  return {
    ...opened,
    side,
    party,
    category_id,
    save,
    held: (item = 5) => balance(book, name, { item, party }).amount,
    cash: () => balance(book, 'account', { item: paytype_id }).amount - 1000,
  }
}

test.each(Object.keys(sides) as (keyof typeof sides)[])(
  '%s: money is held, given back and used up, and never more than there is',
  (name) => {
    const { side, save, held, cash, category_id } = open(name)
    const [add, refund, consume, borrow, consumeLoan] = side.types
    const { id } = save(add, 500, { charge_amount: 3 })
    expect([held(), cash()]).toEqual([500, side.into * 500 - 3])

    save(refund, 120)
    expect([held(), cash()]).toEqual([380, side.into * 380 - 3])
    expect(() => save(refund, 381)).toThrow('余额不足,该单位当前')

    // What is used up moves no account, even where the request names one.
    save(consume, 80, { category_id })
    expect([held(), cash()]).toEqual([300, side.into * 380 - 3])
    expect(() => save(consume, 300.01, { category_id })).toThrow('余额300.00')
    expect(() => save(consume, 10)).toThrow('分类不能为空')

    // Each type is a purse of its own.
    save(borrow, 50, { interest: 2 })
    expect([held(), held(1)]).toEqual([300, 50])
    save(consumeLoan, 50, { category_id })
    expect([held(), held(1)]).toEqual([300, 0])

    // What has been used already can't be taken away from under it.
    expect(() => save(add, 199, { [side.id]: id })).toThrow('余额不足')
    expect(() => save(refund, 500, { [side.id]: id })).toThrow('记账类型不能修改')
    save(add, 200, { [side.id]: id })
    expect([held(), cash()]).toEqual([0, side.into * 130])
  },
)

import { expect, test } from 'vitest'
import { balanceLabel, counterpartyPickOutcome } from './counterpartyPick'

const party = (balance?: string) => ({
  id: 7,
  customer_name: '晨光文具店',
  customer_type_name: '客户',
  category_name: '重点',
  balance,
  have_payee_project: 1,
})
const payee = { payee_id: 7, payee_name: '晨光文具店' }
const back = (comeType: string, more = {}) => ({
  back: { ...payee, have_payee_project: 1, comeType, ...more },
})
const open = (page: string, query: object) => ({ open: [page, { ...payee, ...query }] })

test.each([
  ['0', 'pre_receive', '0.00', back('0')],
  ['0', '', undefined, back('0')],
  ['3', 'refund_pre_receive', '0.00', { refusal: '剩余金额为0' }],
  ['3', 'refund_pre_receive', '120.5', back('3', { change_balance_name: '剩余可退回预收货款金额: ￥120.5' })],
  ['3', 'refund_pre_receive', undefined, back('3', { change_balance_name: '' })],
  ['4', 'retrieve_deposit', '-3', { refusal: '剩余金额为0' }],
  ['4', 'retrieve_deposit', '8.00', back('4', { change_balance_name: '剩余可收回押金金额: ￥8.00' })],
  ['5', 'prereceivable_hg_receivable', '0.00', { refusal: '可对冲金额为0' }],
  [
    '5',
    'prereceivable_hg_receivable',
    '9.50',
    open('checkPreDbPay', { nextType: 0, comeType: 1, allMoney: '9.50' }),
  ],
  ['6', 'prereceivable_hg_prepayable', '9.50', back('6', { change_balance_name: '可对冲金额为: ￥9.50' })],
  ['7', 'prepayable_hg_payable', '9', open('checkPreDbPay', { nextType: 0, comeType: 2, allMoney: '9' })],
  [
    '8',
    'receivable_hg_payable',
    '9',
    open('checkReceivableHgPay', { nextType: 0, comeType: 1, allMoney: '9' }),
  ],
  ['1', 'income_invoice', '0.00', { refusal: '可开票余额为0' }],
  ['1', 'expenditure_invoice', '4', open('checkInvoiceList', { nextType: 3, invoice_type: 2 })],
  ['5', 'receive_debt', '0.00', back('5', { customer_balance: '0.00' })],
  ['2', 'pay_debt', '0.00', { refusal: '剩余金额为0' }],
  ['2', 'pay_debt', '4', open('checkReceivablePay', { comeType: '2' })],
])('comeType %s with %s of %s', (comeType, add_type, balance, choice) => {
  expect(counterpartyPickOutcome(comeType, add_type, party(balance))).toEqual(choice)
})

test('an unknown type of balance has no label', () => {
  expect([balanceLabel('lend'), balanceLabel('other'), balanceLabel()]).toEqual(['借出余额', '', ''])
})

import {
  type Effect,
  type StoredRecord,
  customFieldValues,
  attachments,
  date,
  fromLedger,
  idOf,
  defineKind,
  defineLedger,
  money,
  serverOnly,
  text,
} from '../../core'
import { concerning } from '../basics/concerning'

/** What somebody has spent for the company and wants back. An expense bill pays it, or several. */
export const reimbursement = defineKind(
  'reimbursement',
  {
    voucher_no: serverOnly(text),
    ...concerning,
    employee_name: text,
    money,
    date,
    detail: text,
    category_id: idOf('category.expendituretype'),
    category_name: text,
    category_id2: idOf('category.expendituretype'),
    category_name2: text,
    attach_list: attachments,
    answers: customFieldValues,
    /** What the bills made from it come to, those that await approval included. */
    billed: fromLedger('claim', 'amount'),
    /** What of them awaits approval, and what of the claim nothing has paid yet. */
    waiting: fromLedger('claimWaiting', 'amount'),
    open: fromLedger('claimOpen', 'amount'),
  },
  {
    title: '报销单',
    dataset: 'claim',
    module: 'reimbursement_list',
    isStaffRecord: true,
    required: { money: '输入金额不能为0', date: '提交报销时间不能为空', employee_id: '请选择员工' },
    amount: 'money',
    searchFields: ['detail', 'employee_name', 'payee_name', 'category_name', 'voucher_no'],
    approvalCode: 51,
    immediateEffects: ({ id, money }) => [{ ledger: 'claimOpen', item: id, amount: money }],
    lockReason: ({ billed }) => (billed ? '该报销单已转为支出,请先删除关联的支出账单' : undefined),
    number: 'voucher_no',
    deriveFields: ({ voucher_no }, book) => ({ voucher_no: voucher_no || book.nextNumber('BX', 'finance') }),
  },
)
export type Claim = StoredRecord<(typeof reimbursement)['shape']>

defineLedger('claim')
defineLedger('claimWaiting')
defineLedger('claimOpen')

interface Paying {
  relation_id: number
  relation_type: number
  money: number
}
const paysClaim = ({ relation_type, relation_id }: Omit<Paying, 'money'>) =>
  relation_type === 2 && relation_id > 0

/** What an expense bill does to the claim that it was made from: as soon as it is entered, and once it stands. */
export const claimBilled = ({ money: amount, ...bill }: Paying): Effect[] =>
  paysClaim(bill)
    ? ['claim', 'claimWaiting'].map((ledger) => ({ ledger, item: bill.relation_id, amount }))
    : []
export const claimPaid = ({ money: amount, ...bill }: Paying): Effect[] =>
  paysClaim(bill)
    ? ['claimWaiting', 'claimOpen'].map((ledger) => ({ ledger, item: bill.relation_id, amount: -amount }))
    : []

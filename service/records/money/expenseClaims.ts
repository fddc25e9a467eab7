import { approvalCodes } from '../../../src/shared/approvals'
import { billRelationTypes } from '../../../src/shared/bills'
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
  notOverSettled,
  serverOnly,
  text,
} from '../../core'
import { accountingDimensions } from '../masterData/accountingDimensions'

/** An expense claim (报销单): money that an employee has spent for the company. One or more expense bills pay it back. */
export const reimbursement = defineKind(
  'reimbursement',
  {
    voucher_no: serverOnly(text),
    ...accountingDimensions,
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
    /** Total of the expense bills made from the claim, including those that await approval. */
    billed: fromLedger('claim', 'amount'),
    /** Total of these bills that still awaits approval. */
    waiting: fromLedger('claimWaiting', 'amount'),
    /** Amount of the claim that no approved bill has paid yet. */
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
    approvalCode: approvalCodes.expenseClaim,
    subscription: 'is_subscribe_reimbursement_audited',
    immediateEffects: ({ id, money }) => [{ ledger: 'claimOpen', item: id, amount: money }],
    lockReason: ({ billed, money }) =>
      billed >= money ? '该报销单已转为支出,请先删除关联的支出账单' : undefined,
    number: 'voucher_no',
    deriveFields: ({ voucher_no }, book) => ({ voucher_no: voucher_no || book.nextNumber('BX', 'finance') }),
  },
)
export type ExpenseClaim = StoredRecord<(typeof reimbursement)['shape']>

defineLedger('claim')
defineLedger('claimWaiting')
// A partly paid claim can still be corrected, but not below what was paid.
defineLedger(
  'claimOpen',
  notOverSettled('报销单', (paid) => `该报销单已转为支出${paid},请先删除关联的支出账单`),
)

interface ClaimPayment {
  relation_id: number
  relation_type: number
  money: number
}
const isClaimPayment = ({ relation_type, relation_id }: Omit<ClaimPayment, 'money'>) =>
  relation_type === billRelationTypes.expenseClaim && relation_id > 0

/**
 * Builds the postings that an expense bill makes to its claim when it is entered. None if the bill isn't made from a claim.
 */
export const claimBilledEffects = ({ money: amount, ...bill }: ClaimPayment): Effect[] =>
  isClaimPayment(bill)
    ? ['claim', 'claimWaiting'].map((ledger) => ({ ledger, item: bill.relation_id, amount }))
    : []
/**
 * Builds the postings that an expense bill makes to its claim when it takes effect. None if the bill isn't made from a
 * claim.
 */
export const claimPaidEffects = ({ money: amount, ...bill }: ClaimPayment): Effect[] =>
  isClaimPayment(bill)
    ? ['claimWaiting', 'claimOpen'].map((ledger) => ({ ledger, item: bill.relation_id, amount: -amount }))
    : []

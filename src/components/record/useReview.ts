import { raiseFlags } from '@/common/flags'
import type { Fields } from '@/common/serviceClient'
import { type SaveOptions, useSave } from '../save/useSave'
import type { Action } from './actionBar.vue'

/** One request about the record: its action, the flags it raises, and whatever else differs from the others. */
type Step<Address extends string = string, Action extends string = string> = Omit<
  Partial<SaveOptions<Address, Action>>,
  'fields'
> &
  Pick<SaveOptions<Address, Action>, 'action'>

interface Reviewed {
  info?: { action_list?: Record<string, unknown> }
  load: () => unknown
}

/**
 * What approvers and makers may do with a record, as entries for its `<ActionBar>`. Each shows while its flag in the
 * record's `action_list` is 1. After a success the record is loaded anew, unless the step says what comes instead.
 *
 *     const review = useReview(loan, { service, fields: () => ({ loanId }), done: '提交成功' })
 *     const actions = computed(() => [
 *       ...review.audit(['审核操作', '驳回操作'], { action: 'AuditLoan', flags: ['loan_sync'] }),
 *       { label: '编辑', when: loan.info.action_list.edit, run: edit },
 *       review.remove('确定删除吗？', { action: 'DeleteLoan', flags: ['loan_sync'], done: '删除成功' }),
 *     ])
 */
export function useReview<Address extends string>(
  record: Reviewed,
  common: Omit<SaveOptions<Address>, 'action'>, // every request carries its fields, as a rule the record's id
) {
  const change = useSave<string, string>({ action: '', then: () => record.load(), ...common })

  const send = (step: Step, more?: (remark: string) => Fields) => (remark: string) =>
    change.run({ ...step, fields: () => ({ ...common.fields?.(), ...more?.(remark) }) })
  const decide = (step: Step, auditType: 1 | 2) => send(step, (remark) => ({ auditType, remark }))
  const when = (flag: string) => record.info?.action_list?.[flag]

  return {
    /** For entries of the page's own, also by another service: `run: review.send({ action: 'SendContractQuote' })`. */
    send: <Name extends string, To extends string = Address>(
      step: Step<To, Name>,
      more?: (remark: string) => Fields,
    ) => send(step, more),

    audit: <Name extends string>(
      [pass, reject]: [pass: string, reject: string],
      step: Step<Address, Name>,
    ): Action[] => [
      { label: '通过', when: when('audit'), tone: 'primary', remark: pass, run: decide(step, 1) },
      { label: '驳回', when: when('audit'), tone: 'danger', remark: reject, run: decide(step, 2) },
    ],

    /** The maker asks for an approved record back; the approvers decide on that. */
    revocation: <Ask extends string, Decide extends string>(
      request: Step<Address, Ask>,
      decision: Step<Address, Decide>,
    ): Action[] => [
      {
        label: '申请撤销',
        when: when('revoke_apply'),
        remark: '撤销申请',
        run: send(request, (remark) => ({ remark })),
      },
      {
        label: '撤销通过',
        when: when('revoke_audit'),
        tone: 'primary',
        remark: '撤销通过',
        run: decide(decision, 1),
      },
      {
        label: '撤销驳回',
        when: when('revoke_audit'),
        tone: 'danger',
        remark: '撤销驳回',
        run: decide(decision, 2),
      },
    ],

    /** Closes the page after a success. What has gone waits for no approver. */
    remove: <Name extends string>(confirm: string, step: Step<Address, Name>): Action => ({
      label: '删除',
      when: when('delete'),
      tone: 'danger',
      confirm,
      run: send({ then: 1, doneMs: 2000, saved: () => raiseFlags('sync_check_bill_list'), ...step }),
    }),

    reopen: <Name extends string>(step: Step<Address, Name>): Action => ({
      label: '变更审核状态',
      when: when('change_status'),
      confirm: '本次操作将变更账单为待审核状态,您确认要变更吗?',
      run: send(step),
    }),
  }
}

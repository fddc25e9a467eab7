import { auditDecisions, type AuditDecision } from '@/shared/approvals'
import { raiseReloadFlags } from '@/common/flags'
import type { Fields } from '@/common/serviceClient'
import { type SaveOptions, useSave } from '../save/useSave'
import type { Action } from './actionBar.vue'

/**
 * A request that changes the record: its service action, the reload flags that it raises, and other options of `useSave`.
 */
type ReviewRequest<Address extends string = string, Action extends string = string> = Omit<
  Partial<SaveOptions<Address, Action>>,
  'fields'
> &
  Pick<SaveOptions<Address, Action>, 'action'>

interface ReviewedRecord {
  info?: { action_list?: Record<string, unknown> }
  load: () => unknown
}

/**
 * Returns functions that make the `<ActionBar>` buttons of a record: approve, reject, revoke, delete, reopen. Each button
 * shows only if its flag in the record's `action_list` is 1. After a success the record is reloaded, unless `afterSave` says
 * otherwise. `common` are the `useSave` options of all requests; its `fields` usually contain the record's id.
 *
 *     const review = useReviewActions(loan, { service, fields: () => ({ loanId }), successMessage: '提交成功' })
 *     const actions = computed(() => [
 *       ...review.decisionButtons(['审核操作', '驳回操作'], { action: 'AuditLoan', flags: ['loan_sync'] }),
 *       { label: '编辑', when: loan.info.action_list.edit, run: edit },
 *       review.deleteButton('确定删除吗？', { action: 'DeleteLoan', flags: ['loan_sync'] }),
 *     ])
 */
export function useReviewActions<Address extends string>(
  record: ReviewedRecord,
  common: Omit<SaveOptions<Address>, 'action'>,
) {
  const save = useSave<string, string>({ action: '', afterSave: () => record.load(), ...common })

  const createSender =
    (request: ReviewRequest, extraFields?: (remark: string) => Fields) => (remark: string) =>
      save.run({ ...request, fields: () => ({ ...common.fields?.(), ...extraFields?.(remark) }) })
  const decide = (request: ReviewRequest, auditType: AuditDecision) =>
    createSender(request, (remark) => ({ auditType, remark }))
  const isAllowed = (flag: string) => record.info?.action_list?.[flag]

  return {
    /**
     * Creates the `run` function of another button: `run: review.createSender({ action: 'SendContractQuote' })`. The
     * function sends the request. `extraFields` gets the typed remark.
     */
    createSender: <Name extends string, To extends string = Address>(
      request: ReviewRequest<To, Name>,
      extraFields?: (remark: string) => Fields,
    ) => createSender(request, extraFields),

    /** The buttons "通过" and "驳回". `approve` and `reject` are the titles of their remark dialogs. */
    decisionButtons: <Name extends string>(
      [approve, reject]: [approve: string, reject: string],
      request: ReviewRequest<Address, Name>,
    ): Action[] => [
      {
        label: '通过',
        when: isAllowed('audit'),
        tone: 'primary',
        remarkTitle: approve,
        run: decide(request, auditDecisions.approve),
      },
      {
        label: '驳回',
        when: isAllowed('audit'),
        tone: 'danger',
        remarkTitle: reject,
        run: decide(request, auditDecisions.reject),
      },
    ],

    /** The creator's button that requests the revocation of an approval, and the approvers' buttons that decide on it. */
    revocationButtons: <Ask extends string, Decide extends string>(
      application: ReviewRequest<Address, Ask>,
      decision: ReviewRequest<Address, Decide>,
    ): Action[] => [
      {
        label: '申请撤销',
        when: isAllowed('revoke_apply'),
        remarkTitle: '撤销申请',
        run: createSender(application, (remark) => ({ remark })),
      },
      {
        label: '撤销通过',
        when: isAllowed('revoke_audit'),
        tone: 'primary',
        remarkTitle: '撤销通过',
        run: decide(decision, auditDecisions.approve),
      },
      {
        label: '撤销驳回',
        when: isAllowed('revoke_audit'),
        tone: 'danger',
        remarkTitle: '撤销驳回',
        run: decide(decision, auditDecisions.reject),
      },
    ],

    /** The button "删除", which asks the question `confirm` first. The page closes after a success. */
    deleteButton: <Name extends string>(confirm: string, request: ReviewRequest<Address, Name>): Action => ({
      label: '删除',
      when: isAllowed('delete'),
      tone: 'danger',
      confirm,
      run: createSender({
        afterSave: { closePages: 1 },
        successMessage: '删除成功',
        messageMs: 2000,
        onSaved: () => raiseReloadFlags('sync_check_bill_list'),
        ...request,
      }),
    }),

    /** The button that makes an approved record pending again. */
    reopenButton: <Name extends string>(request: ReviewRequest<Address, Name>): Action => ({
      label: '变更审核状态',
      when: isAllowed('change_status'),
      confirm: '本次操作将变更账单为待审核状态,您确认要变更吗?',
      run: createSender(request),
    }),
  }
}

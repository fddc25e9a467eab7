import { code, rows, text } from './fields'
import { kind, type Standing, type Stored } from './kind'
import { refuse } from './refusal'

const approver = { user_id: code, user_name: text, audit_user_group_id: code }
const apart = {
  item_id: code,
  item_name: text,
  user_list: rows(approver),
  is_one_approve: code,
  is_audit_by_group: code,
  audit_in_order: code,
}

/** Who approves one kind of record in a book: for all of it, or apart for each department or project. */
export const auditSetting = kind(
  'auditSetting',
  {
    workflow_type: code,
    /** 1: one approver is enough; 2: every one has to approve. */
    is_one_approve: code,
    audit_in_order: code,
    is_audit_by_group: code,
    /** 1: the whole book; 2: apart by department (audit_type 1) or project (2). */
    audit_mode: code,
    audit_type: code,
    is_deptproject_alone: code,
    audit_user_list: rows(approver),
    deptproject_audit_user_list: rows(apart),
  },
  { type: 'workflow_type' },
)

interface Approver {
  user_id: number
  user_name: string
  audit_user_group_id: number
}
export interface Step {
  user_id: number
  audit_name: string
  operate_command: string
  audit_time: string
  remark: string
}
/** How far a record's approval has come. */
export interface Approval {
  approvers: Approver[]
  waiting: Approver[]
  one: boolean
  in_order: boolean
  steps: Step[]
  /** An approved record that its maker wants back. */
  revocation?: Step
}

/** The approval that a record has to pass, or nothing when nobody is set to approve it. */
export function approvalOf(
  setting: Stored<(typeof auditSetting)['shape']> | undefined,
  record: { department_id?: number; project_id?: number },
  steps: Step[] = [],
): Approval | undefined {
  if (!setting) return
  let { audit_user_list: users, is_one_approve, is_audit_by_group, audit_in_order } = setting
  if (setting.audit_mode === 2) {
    const id = setting.audit_type === 2 ? record.project_id : record.department_id
    const entry = setting.deptproject_audit_user_list.find((each) => each.item_id === id)
    if (!entry) return
    users = entry.user_list
    if (setting.is_deptproject_alone === 1) ({ is_one_approve, is_audit_by_group, audit_in_order } = entry)
  }
  const approvers = users
    .filter((user) => user.user_id > 0)
    .map((user) => (is_audit_by_group === 1 ? user : { ...user, audit_user_group_id: 0 }))
  if (!approvers.length) return
  const one = is_one_approve !== 2
  return { approvers, waiting: approvers, one, in_order: !one && audit_in_order === 1, steps }
}

/** Who may decide now: the first in an ordered chain (with the others of its group), else all who wait. */
function current({ waiting, in_order }: Approval): Approver[] {
  const [first] = waiting
  if (!in_order || !first) return waiting
  const group = first.audit_user_group_id
  return group ? waiting.filter((each) => each.audit_user_group_id === group) : [first]
}
export const mayDecide = (approval: Approval | undefined, user: number) =>
  !!approval && current(approval).some((each) => each.user_id === user)
export const approves = ({ approvers }: Approval, user: number) =>
  approvers.some((each) => each.user_id === user)
export const mayDecideRevocation = (approval: Approval | undefined, user: number) =>
  !!approval?.revocation && approves(approval, user)

/** One approver's word. Gives the approval as it stands then, and the record's new audit_status. */
export function decide(approval: Approval | undefined, step: Step, pass: boolean): [Approval, number] {
  if (!approval || !mayDecide(approval, step.user_id)) refuse('您不是当前审核人')
  const steps = [...approval.steps, step]
  if (!pass) return [{ ...approval, steps, waiting: [] }, 2]
  const groups = approval.waiting
    .filter((each) => each.user_id === step.user_id)
    .map((each) => each.audit_user_group_id)
    .filter(Boolean)
  const waiting = approval.one
    ? []
    : approval.waiting.filter(
        (each) => each.user_id !== step.user_id && !groups.includes(each.audit_user_group_id),
      )
  return [{ ...approval, steps, waiting }, waiting.length ? 1 : 3]
}

/** The trail of a record as its detail page shows it; whoever wants it back waits for its approvers again. */
export function trail(approval?: Approval) {
  const { in_order, steps = [], revocation, approvers, waiting } = approval ?? {}
  const step_name = revocation ? '撤销' : '审核'
  return {
    audit_in_order: in_order ? 1 : 0,
    audithistory_list: steps.map((step) => ({
      ...step,
      step_name: step.operate_command.includes('撤销') ? '撤销' : '审核',
    })),
    unaudit_list: ((revocation ? approvers : waiting) ?? []).map(({ user_id, user_name }) => ({
      user_id,
      audit_name: user_name,
      step_name,
    })),
    /** 1: its revocation awaits a decision. */
    revoke_status: revocation ? 1 : 0,
  }
}

export const statusText = ({ audit_status }: Pick<Standing, 'audit_status'>) =>
  ['', '待审核', '审核驳回', '已审核'][audit_status] ?? ''

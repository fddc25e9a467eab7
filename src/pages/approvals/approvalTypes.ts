import { ref } from 'vue'
import { ask } from '@/common/serviceClient'
import { UserServiceUrl } from '@/common/services'
import { toast } from '@/shell/messages'
import { type PageName, onShow, openPage } from '@/shell/pages'

type Code = number | string

/** A type of approval, and how much of it waits for the user. */
export interface ApprovalType {
  audit_type_id: Code
  audit_type_name: string
  todo_count: Code
}
export const allTypes = { audit_type_id: 0, audit_type_name: '全部审核列表' }

/** What waits for the user, by type: asked for anew whenever the page is shown. */
export function useApprovalTypes({ overlay = false } = {}) {
  const types = ref<ApprovalType[]>([])
  const total = ref<Code>(0)
  let first = overlay
  onShow(async () => {
    const reply = await ask(UserServiceUrl, 'GetAuditCenterNav', {}, { overlay: first })
    first = false
    if (!reply) return
    types.value = reply.AuditTypeNav ?? []
    total.value = reply.total_todo_count ?? 0
  })
  return { types, total }
}

/** Something that waits for approval, or did. */
export interface ApprovalItem {
  id: Code
  audit_type: Code
  audit_type_cn: string
  target_id: Code
  data_type?: Code
  date: string
  amount: Code
  remark?: string
  payee_name?: string
  sponsor_name?: string
  operate_command?: string
  status_cn?: string
}

/** The page that shows and decides each type, with what it wants to know besides the record's id. */
type Target = [page: PageName, id: string, query?: (first: boolean) => Record<string, Code>]
const bill = (bill_type: Code): Target => ['billDetail', 'id', () => ({ bill_type })]
const debt = (billType: Code): Target => ['rapBillDetail', 'id', () => ({ billType })]
const stake = (bill_type: Code): Target => ['investmentBillDetail', 'id', () => ({ bill_type })]
const loan = (come_loan_type: Code): Target => ['workerLoanDetail', 'id', () => ({ come_loan_type })]
const contract = (contract_type: Code): Target => ['agreementDetail', 'contractId', () => ({ contract_type })]
const sorted = (page: PageName, name: string): Target => [page, 'id', (first) => ({ [name]: first ? 1 : 2 })]

const targets: Record<string, Target> = {
  1: bill(0),
  43: bill(0),
  2: bill(1),
  44: bill(1),
  11: sorted('erpSalesOrderDetail', 'op_type'),
  12: sorted('erpPurchaseOrderDetail', 'op_type'),
  15: ['mrpTaskInfoDetail', 'task_id'],
  16: debt(0),
  17: debt(1),
  21: ['workflowDetail', 'reportId'],
  51: ['declareDetail', 'id'],
  71: ['advanceDetail', 'prereceivableId'],
  73: ['advanceDetail', 'prereceivableId'],
  81: ['prepayDetail', 'prepayableId'],
  83: ['prepayDetail', 'prepayableId'],
  1001: stake(0),
  1043: stake(0),
  1002: stake(1),
  1044: stake(1),
  1501: ['mrpOutTaskInfoDetail', 'task_id'],
  2002: loan(1),
  2044: loan(1),
  2102: loan(2),
  2144: loan(2),
  2302: sorted('auditWorkerLoanDetail', 'come_loan_type'),
  3001: contract(1),
  3002: contract(2),
}
const elsewhere: Record<string, string> = { 61: '请在电脑版查看工资条详情' }

export function goBillDetail({ audit_type, target_id, data_type }: ApprovalItem) {
  const target = targets[audit_type]
  if (!target) return toast(elsewhere[audit_type] ?? '请在电脑版或相应模块查看详情')
  const [page, id, query] = target
  openPage(page, { ...query?.(data_type === 1), [id]: target_id })
}

import { expect, test } from 'vitest'
import { approvalSteps } from './approvalSteps'

test('decisions come first, and the first pending approver decides now', () => {
  const decided = { audit_name: '王强', operate_command: '审核通过', audit_time: 'T', remark: '' }
  const steps = approvalSteps({
    audithistory_list: [decided],
    unaudit_list: [{ audit_name: '李总' }, { audit_name: '陈静' }],
  })
  const waiting = { audit_state: false, audit_content: '待审核', time: '', mark: '' }
  expect(steps).toEqual([
    { audit_name: '王强', audit_state: true, is_now: false, audit_content: '审核通过', time: 'T', mark: '' },
    { audit_name: '李总', is_now: true, ...waiting },
    { audit_name: '陈静', is_now: false, ...waiting },
  ])
  expect(approvalSteps({ unaudit_list: null })).toEqual([])
})

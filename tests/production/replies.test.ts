import { type App, button, expect, test } from '../app'
import { footButton } from './steps'

// These replies contain only the fields that the pages need.

const goods = { product_name: '木板', product_img: '', spec: '', unit: '张', quantity: 20, purchase_price: 6 }
const trail = { audit_in_order: 0, audithistory_list: [], unaudit_list: [] }
const steps = { material_step: 0, acceptance_step: 0, inbound_step: 0, complete_step: 0 }
const action_list = { complete: '1', cancel: '0', delete: '0' }

async function expectTexts(app: App, ...texts: string[]) {
  for (const text of texts) await expect(app.top.getByText(text).first()).toBeVisible()
  await expect(app.top).not.toContainText(/undefined|NaN|null/)
}

test('the pages of tasks work with replies that contain only the fields they need', async ({ app, page }) => {
  const staff = [
    { employee_id: 3, employee_name: '李雷' },
    { employee_id: 4, employee_name: '韩梅' },
  ]
  app.answer('get_task_info2', {
    TaskInfo: {
      id: 7,
      product_name: '花架',
      quantity: 100,
      planned_completion_date: '2026-04-01',
      project_name: '',
      department_name: '',
      is_in_order: 0,
      add_time: '2026-03-18 10:00',
      status: 2,
      remark: '',
      material_list: [{ ...goods, amount: 120 }],
      process_list: [
        {
          process_name: '组装',
          charging_type: 1,
          execution_order: 1,
          employee_list: staff,
          is_required_acceptance: 0,
          wage: 2,
          time_consuming: 0,
          remark: '',
        },
      ],
      attach_list: [],
      ...trail,
      action_list: { audit: '0', edit: '0', delete: '0' },
    },
  })
  await app.open('mrpTaskInfoDetail', { task_id: 7 })
  await expectTexts(app, '花架', '木板')
  await page.getByRole('tab', { name: '生产工序' }).click()
  await expectTexts(app, '李雷等2人')

  app.answer('get_task_info', {
    TaskInfo: {
      task_no: 'SC1',
      product_name: '花架',
      spec: '',
      unit: '',
      product_img: '',
      quantity: 100,
      planned_completion_date: '2026-04-01',
      project_name: '',
      department_name: '',
      add_time: '2026-03-18 10:00',
      remark: '',
      stock_in_quantity: 0,
      qualified_quantity: 0,
      completion_date: '',
      amout: 0,
      status: 3,
      material_count: 1,
      process_count: 1,
      acceptance_count: 0,
      inbound_count: 0,
      attach_count: 0,
      step_list: { process_step: 0, ...steps },
      action_list,
    },
  })
  await app.open('mrpTaskDetail', { task_id: 7 })
  await expectTexts(app, '物料信息 [1]')
  await expect(page.locator('.van-cell', { hasText: '合计成本' })).toHaveText('合计成本0')

  const quantities = { qualified_quantity: 5, waste_quantity: 0, work_hour: 2 }
  const reportFields = { employee_name: '李雷', start_time: '', end_time: '' }
  app.answer('get_process_execution_list', {
    ExecutionList: [{ id: 21, add_time: '2026-03-18 11:00', ...reportFields, ...quantities }],
  })
  app.answer('get_process_execution_info', {
    ProcessInfo: {
      process_name: '刷漆',
      charging_type: 2,
      charging_type_cn: '按小时',
      remain_quantity: 95,
      total_work_hour: 2,
      employee_list: [{ employee_name: '李雷', ...quantities }],
      ...reportFields,
      ...quantities,
      action_list: { delete: '1' },
    },
  })
  const step = { task_id: 7, task_process_id: 11 }
  await app.open('mrpTaskProcedureRecord', step)
  await page.getByRole('link', { name: /汇报时间/ }).click()
  await expectTexts(app, '按小时', '时长: 2')
  expect(app.sent('get_process_execution_info')).toMatchObject([
    { task_id: '7', task_process_id: '11', execution_id: '21' },
  ])
  app.answer('get_process_to_execution_info', {
    ProcessInfo: {
      process_name: '刷漆',
      execution_order: 1,
      charging_type_cn: '按小时',
      wage: 30,
      time_consuming: 0,
      is_required_acceptance: 0,
      remark: '',
      quantity: 100,
      qualified_quantity: 5,
      waste_quantity: 0,
      remain_quantity: 95,
      employee_list: [{ employee_name: '李雷' }],
    },
  })
  await app.open('mrpTaskProcedureDetail', step)
  await expectTexts(app, '按小时', '暂无备注')

  const movedQuantities = { received_quantity: 20, returned_quantity: 0, used_quantity: 0, waste_quantity: 0 }
  app.answer('get_task_material_list', {
    MaterialList: [
      { id: 31, ...goods, ...movedQuantities, remain_quantity: 20, stock_count: 20, amount: 120 },
    ],
  })
  app.answer('task_material_used', {})
  await app.open('mrpTaskMaterialUse', { task_id: 7, task_type: 1 })
  await button(page, '全部').click()
  await footButton(app, '保存').click()
  await expect(app.toast).toHaveText('成功')
  expect(app.sent('get_task_material_list')).toMatchObject([{ task_type: '1' }])
  expect(app.sent('task_material_used')[0]).not.toHaveProperty('task_type')

  app.answer('get_outsourcing_info', {
    TaskInfo: {
      task_name: '印标志',
      payee_id: 5,
      payee_name: '晨光',
      planned_completion_date: '2026-04-01',
      project_name: '',
      department_name: '',
      remark: '',
      quantity: 50,
      stock_in_quantity: 0,
      completion_date: '',
      total_amount: 0,
      material_count: 0,
      product_count: 1,
      status: 3,
      step_list: { ...steps, pay_step: 0 },
      action_list,
    },
  })
  await app.open('mrpOutTaskDetail', { task_id: 8 })
  await expectTexts(app, '入库产品 [1]')
  await expect(page.locator('.van-cell', { hasText: '总费用' })).toHaveText('总费用0')

  for (const [direction, name, list] of [
    ['outbound', 'mrpFastTaskMaterialRecordDetail', 'OutboundList'],
    ['inbound', 'mrpFastTaskProductRecordDetail', 'InboundList'],
  ] as const) {
    const record = { warehouse_name: '主仓', add_time: '2026-03-18 11:00', remark: '' }
    const [{ product_name, spec, unit, quantity, purchase_price }] = [goods]
    const lines = [{ product_name, spec, unit, quantity, purchase_price }]
    app.answer(`get_rapid_task_${direction}_detail`, {
      ...record,
      [list]: lines,
      action_list: { delete: '1' },
    })
    await app.open(name, { picking_id: 41 })
    await expectTexts(app, '主仓', '木板')
    expect(app.sent(`get_rapid_task_${direction}_detail`)).toMatchObject([
      { [`${direction}_id`]: '41', pageSize: '100', pageIndex: '1' },
    ])
  }
})

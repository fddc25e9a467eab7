import { expect, test } from 'vitest'
import { project } from '../../records/basics/projects'
import { openWorkshop } from './workshop.testing'

test('reported work is paid once; a project counts it, and a deleted sheet frees it', () => {
  const { make, ask, book, begin, report, steps, worker } = openWorkshop()
  const { id: project_id } = book.first(project)!
  const task_id = begin()
  report(task_id, 0, 7)
  report(task_id, 1, 1, { work_hour: 2.5 })
  const unpaid = (charging_type: number, status = 1) =>
    make('get_process_execution_employee', { charging_type, status }).EmployeeList as any[]
  const [work] = unpaid(1)
  expect(work).toMatchObject({ employee_id: worker!.id, qualified_quantity: 7, wage: 2, amount: 14 })
  const line = { ...work, piece_quantity: 6, unit_price: 2.005, produce_quantity: 99 }
  const sheet = (employee_data: object[], more: object = {}): number =>
    make('piecework_save', { piecework_date: '2026-03-15', project_id, employee_data, ...more }).id
  expect(() => sheet([line], { piecework_date: '' })).toThrow('日期不能为空')
  expect(() => sheet([line, line])).toThrow(`第2行[${work.employee_name}]的工序执行记录已在本单上`)
  expect(() => sheet([unpaid(2)[0]])).toThrow('计费方式不一致')

  const piecework_id = sheet([line])
  expect(unpaid(1)).toEqual([])
  expect(unpaid(1, 2)).toMatchObject([{ related_payroll: 'JJ260315-0001' }])
  expect(() => sheet([line])).toThrow('已在工资单JJ260315-0001上,请删除该行')
  const { PieceworkInfo } = make('get_piecework_info', { piecework_id })
  expect(PieceworkInfo).toMatchObject({
    piecework_no: 'JJ260315-0001',
    total_quantity: 6,
    total_amount: '12.03',
    detail_list: [{ amount: 12.03, produce_quantity: 7, related_payroll: '未关联' }],
    action_list: { delete: '1' },
  })
  const owed = () => ask('ProjectService.GetProjectInfo', { projectId: project_id }).total_payroll_peicework
  expect(owed()).toBe('12.03')

  // Half an hour of what was reported isn't paid: the sheet tells the hours that its money is for.
  const hours = { ...unpaid(2)[0], work_hour: 2, unit_price: 30 }
  const { id: timework_id } = make('timework_save', { timework_date: '2026-03-15', employee_data: [hours] })
  expect(make('get_timework_info', { timework_id }).TimeworkInfo).toMatchObject({
    total_work_hour: 2,
    detail_list: [{ total_work_hour: 2, amount: 60 }],
  })

  const [first] = steps(task_id)
  const { ExecutionList } = make('get_process_execution_list', { task_id, task_process_id: first!.id })
  const execution = { task_id, execution_id: ExecutionList[0].id }
  expect(() => make('task_process_execution_delete', execution)).toThrow('已在工资单上')
  make('piecework_delete', { piecework_id })
  expect([unpaid(1).length, owed()]).toEqual([1, '0.00'])
  make('task_process_execution_delete', execution)
  expect([unpaid(1, 0).length, steps(task_id)[0]!.qualified_quantity]).toEqual([0, 0])
})

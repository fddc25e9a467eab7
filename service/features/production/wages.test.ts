import { expect, test } from 'vitest'
import { rightsFor, user } from '../../core'
import { project } from '../../records/masterData/projects'
import { department, employee } from '../../records/masterData/staff'
import { piecework } from '../../records/production/wages'
import type { Reply } from '../../testing'
import { openWorkshop } from './workshop.testing'

test('work is paid once, counts in its project, and is unpaid again when the wage sheet is deleted', () => {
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

  // Half an hour of the reported time isn't paid. The sheet shows the paid hours.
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

test('shows only employees of visible departments, and refuses to delete records with hidden ones', () => {
  const { make, ask, addUser, book, company, begin, steps, worker, other, employee_id } = openWorkshop()
  const { id: office } = book.save(department, { department_name: '外场' })
  const [own, hidden] = [worker, other].map((each) => book.get(employee, each!.id).real_name)
  book.patch(employee, other!.id, { department_id: office })
  const task_id = begin()
  const [step] = steps(task_id)
  make('task_process_execution', {
    task_id,
    task_process_id: step!.id,
    employee_id,
    process_employee_data: [worker, other].map((each, place) => ({
      employee_id: each!.id,
      qualified_quantity: place + 1,
    })),
  })
  const lines = make('get_process_execution_employee', { charging_type: 1 }).EmployeeList.map(
    (each: Reply) => ({ ...each, piece_quantity: each.qualified_quantity, unit_price: 10 }),
  )
  const { id: piecework_id } = make('piecework_save', { piecework_date: '2026-03-15', employee_data: lines })

  const clerk = addUser(
    rightsFor(['production_piecework', 'production_task'], ['show', 'view', 'delete', 'edit']),
  )
  const classes = { department: { mode: 2, items: [{ data_id: office, data_name: '' }] } }
  const scope = { classes, is_restrict_project_data: 0, is_restrict_department_data: 0 }
  company.patch(user, clerk.id, { scopes: { [book.id]: scope } })
  const visibleValues = (by: typeof ask) => {
    const get = (action: string, fields: object = {}): Reply => by(`ProductionService.${action}`, fields)
    const { PieceworkInfo } = get('get_piecework_info', { piecework_id })
    const [listed] = get('get_piecework_list').PieceworkList
    const [{ id: execution_id, qualified_quantity }] = get('get_process_execution_list', {
      task_process_id: step!.id,
    }).ExecutionList
    const people = [
      PieceworkInfo.detail_list,
      get('get_process_execution_employee', { charging_type: 1 }).EmployeeList,
      get('get_process_execution_info', { execution_id }).ProcessInfo.employee_list,
    ].map((rows: Reply[]) => rows.map(({ employee_name }) => employee_name).toSorted())
    return [PieceworkInfo.total_amount, listed.amount, listed.employees.split('、').toSorted(), ...people, qualified_quantity] // prettier-ignore
  }
  const both = [own, hidden].toSorted()
  expect(visibleValues(ask)).toEqual(['30.00', '30.00', both, both, both, both, 3])
  expect(visibleValues(clerk.ask)).toEqual(['10.00', '10.00', [own], [own], [own], [own], 3])

  const [{ id: execution_id }] = make('get_process_execution_list', {
    task_process_id: step!.id,
  }).ExecutionList
  const asked = (action: string) =>
    clerk.ask(`ProductionService.${action}`, { piecework_id, execution_id, task_process_id: step!.id })
  for (const [info, record, remove, what] of [
    ['get_piecework_info', 'PieceworkInfo', 'piecework_delete', '工资单'],
    ['get_process_execution_info', 'ProcessInfo', 'task_process_execution_delete', '执行记录'],
  ] as const) {
    expect(asked(info)[record].action_list.delete).toBe('0')
    expect(() => asked(remove)).toThrow(`该${what}含有您无权查看的员工,不能删除`)
  }
  // A sheet without any visible employee is hidden.
  book.patch(employee, worker!.id, { department_id: office })
  expect(['get_piecework_list', 'get_process_execution_list'].map((list) => asked(list).RecordCount)).toEqual(
    [0, 0],
  )
  for (const info of ['get_piecework_info', 'get_process_execution_info'])
    expect(() => asked(info)).toThrow('数据不存在或已被删除')
})

test('the total of unpaid wages is the sum of the rounded rows', () => {
  const { ask, book, worker } = openWorkshop()
  const { id: project_id } = book.first(project)!
  const owed = { employee_id: worker!.id, project_id, date: '2026-03-10', amount: 10.335 }
  for (let count = 0; count < 3; count++) book.save(piecework, owed)
  const { PieceworkList, total_amount } = ask('EmployeeService.GetPieceworkListByUserId', { project_id })
  const { total_payroll_peicework } = ask('ProjectService.GetProjectInfo', { projectId: project_id })
  expect(PieceworkList.map(({ amount }: Reply) => amount)).toEqual(['10.34', '10.34', '10.34'])
  expect([total_amount, total_payroll_peicework]).toEqual(['31.02', '31.02'])
})

import { reminderStatuses } from '../../../src/shared/office'
import type { Seeder } from '../../sampleData'
import { category } from '../../records/masterData/categories'
import { employee } from '../../records/masterData/staff'
import { asset } from '../../records/office/assets'
import { seedReports } from './demoReports'
import { MemorandumService, scheduledJob } from './reminders'

/** Category, name, date (as days ago), interval, whether it repeats, details, and whether it is done. */
type ReminderSeed = [string, string, number, number, 0 | 1, string, done?: true]
const reminders: ReminderSeed[] = [
  ['付款提醒', '交门店房租', 17, 3, 1, '对公账号转给房东，备注写“青禾商贸”。'],
  ['日常提醒', '盘点门店库存', 11, 2, 1, '先点花材和耗材，再点货架。'],
  ['日常提醒', '给冷藏柜测温', 0, 1, 1, '2 到 8 度，超出时通知方至诚。'],
  ['付款提醒', '申报增值税', -12, 4, 1, '进项发票先勾选认证。'],
  ['日常提醒', '送货车年检', -26, 5, 1, '带行驶证和保险单。'],
  ['日常提醒', '和南山小学确认布展时间', -3, 1, 0, '联系后勤王老师。'],
  ['付款提醒', '补交商标续展费', 9, 5, 0, '代理公司已发账单。', true],
]

const file = (file_name: string, name: string, file_size: number) => ({
  attach_id: 0,
  file_name,
  file_path: `/static/demo/${name}`,
  file_size,
  file_ext: name.split('.')[1]!,
})
const van = [file('送货车.jpg', 'van.jpg', 12)]
const warranty = [file('保修卡.pdf', 'warranty.pdf', 50)]

/** Days ago, category, name, number, model, quantity, unit, value, employee, files. */
const assets = [
  [140, '办公设备', '收银一体机', 'QH-0001', 'T2 双屏', 2, '台', 5600, '周禾'],
  [140, '家具', '展示货架', 'QH-0002', '钢木 1.8 米', 12, '组', 7920, '陆远'],
  [118, '车辆', '电动送货车', 'QH-0003', '载重 1.2 吨', 1, '辆', 86500, '韩冬', van],
  [96, '办公设备', '笔记本电脑', 'QH-0004', '14 英寸', 5, '台', 24500, '方至诚'],
  [60, '家具', '会客沙发', 'QH-0005', '', 1, '套', 3280, ''],
  [33, '办公设备', '花材冷藏柜', 'QH-0006', '三门 1200 升', 1, '台', 9800, '沈嘉言'],
  [2, '办公设备', '激光打印机', 'QH-0007', 'M30', 1, '台', 1899, '许念', warranty],
] as const

export const dependsOn = ['users']

/**
 * Adds demo data: assets, reminders and work reports. Requires the demo data of the features that the constant `dependsOn`
 * lists above.
 */
export const seedDemo: Seeder = (context) => {
  const { daysAgo, bookOn, contextOn, callAction } = context
  seedReports(context)
  const start = bookOn(daysAgo(150))
  const categoryId = (category_name: string) => start.first(category, { category_name })!.id
  const employeeId = (real_name: string) => start.first(employee, { real_name })?.id ?? 0

  for (const [ago, type, asset_name, asset_no, specific, quantity, unit, value, name, files = []] of assets)
    bookOn(daysAgo(ago)).save(asset, {
      asset_name,
      category_id: categoryId(type),
      asset_no,
      specific,
      quantity,
      unit,
      original_value: value,
      employee_id: name ? employeeId(name) : 0,
      attach_list: [...files],
    })

  // Each reminder was entered three days before its date, at the latest three days ago.
  for (const [type, item_name, ago, reminder_mode, is_repeat, item_content, done] of reminders)
    callAction(Math.max(ago, 0) + 3, MemorandumService.SaveMemorandum, {
      item_name,
      item_content,
      category_id: categoryId(type),
      reminder_time: daysAgo(ago),
      reminder_mode,
      is_repeat,
      status: done ? reminderStatuses.done : reminderStatuses.pending,
    })
  // Sends the messages until yesterday. Those of today are sent when the service starts.
  const findNextDue = () => scheduledJob.findDue(start, daysAgo(1))[0]
  for (let next = findNextDue(); next; next = findNextDue()) scheduledJob.run(next, contextOn(next.date))
}

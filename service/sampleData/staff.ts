import { employeeStatuses } from '../../src/shared/staff'
import { department, employee } from '../records/masterData/staff'
import type { SeedContext } from './'

const departments = {
  销售部: ['周禾 女', '陆远 男', '沈嘉言 女', '韩冬 男', '杜若 女 离职'],
  市场部: ['江晚 女', '谢舟 男', '叶知秋 女'],
  行政部: ['林青 女', '方至诚 男', '许念 女', '钟鸣 男 离职'],
}

/** Adds sample departments and employees, some of them have left the company. */
export function seedStaff({ daysAgo, bookOn }: SeedContext): void {
  const book = bookOn(daysAgo(150))
  let number = 0
  Object.entries(departments).forEach(([department_name, people], index) => {
    const { id: department_id } = book.save(department, { department_name, sort_id: index + 1 })
    for (const [real_name, sex, left] of people.map((person) => person.split(' ')))
      book.save(employee, {
        real_name,
        sex,
        status: left ? employeeStatuses.left : employeeStatuses.employed,
        department_id,
        mobile: `1370000${String(++number).padStart(4, '0')}`,
        entry_time: daysAgo(150 + 90 * number),
        sort_id: number,
      })
  })
}

import { projectStatuses } from '../../src/shared/projects'
import { expenditure, income } from '../records/money/bills'
import { project } from '../records/masterData/projects'
import { employee } from '../records/masterData/staff'
import type { SeedContext } from './'

/**
 * Name and director, how many days ago the project began and ended (negative: in the future), and the counterparty whose
 * bills belong to it.
 */
const projects: [name: string, director: string, begin: number, end: number, payee: string, more?: object][] =
  [
    ['云杉咖啡新店布置', '周禾', 45, -20, '云杉咖啡'],
    ['南山小学美术节', '江晚', 20, -30, '南山小学'],
    ['花艺市集', '江晚', 30, -15, '海棠花艺'],
    ['线上商城', '谢舟', 140, -225, ''],
    ['门店翻新', '林青', 130, 70, '稳固货架', { status: projectStatuses.completed }],
    ['校园快闪店', '叶知秋', 120, 60, '', { is_enabled: 0, remark: '场地没有谈成' }],
  ]

/** Adds sample projects, and assigns existing bills to them. Run it after `seedStaff` and `seedBills`. */
export function seedProjects({ daysAgo, bookOn }: SeedContext): void {
  projects.forEach(([project_name, director_name, begin, end, payee_name, more], index) => {
    const book = bookOn(daysAgo(begin))
    const { id } = book.save(project, {
      project_name,
      director_id: book.first(employee, { real_name: director_name })!.id,
      director_name,
      begin_date: daysAgo(begin),
      end_date: daysAgo(end),
      sort_id: index + 1,
      ...more,
    })
    if (!payee_name) return
    const where = { payee_name, date: { from: daysAgo(begin), to: daysAgo(end) } }
    for (const kind of [income, expenditure])
      for (const bill of bookOn(daysAgo()).all(kind, { where }))
        bookOn(bill.date).patch(kind, bill.id, { project_id: id, project_name })
  })
}

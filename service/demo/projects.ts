import { expenditure, income } from '../kinds/bills'
import { project } from '../kinds/projects'
import type { Demo } from '.'

/** How many days ago each begins and ends, and the counterparty whose bills belong to it. */
const works: [name: string, begin: number, end: number, payee: string, more?: object][] = [
  ['云杉咖啡新店布置', 45, -20, '云杉咖啡', { director_name: '周禾' }],
  ['南山小学美术节', 20, -30, '南山小学', { director_name: '林青' }],
  ['花艺市集', 30, -15, '海棠花艺'],
  ['线上商城', 140, -225, ''],
  ['门店翻新', 130, 70, '稳固货架', { status: 2 }],
  ['校园快闪店', 120, 60, '', { is_enabled: 0, remark: '场地没有谈成' }],
]

/** What the company is at work on, with its bills. */
export function projects({ day, on }: Demo): void {
  works.forEach(([project_name, begin, end, payee_name, more], index) => {
    const period = { begin_date: day(begin), end_date: day(end) }
    const { id } = on(day(begin)).save(project, { project_name, ...period, sort_id: index + 1, ...more })
    if (!payee_name) return
    const where = { payee_name, date: { from: day(begin), to: day(end) } }
    for (const kind of [income, expenditure])
      for (const bill of on(day()).all(kind, { where }))
        on(bill.date).patch(kind, bill.id, { project_id: id, project_name })
  })
}

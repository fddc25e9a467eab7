import { templateStatuses } from '../../../src/shared/office'
import { Book, markAsRead, user } from '../../core'
import type { SeedContext } from '../../sampleData'
import { employee } from '../../records/masterData/staff'
import { displayName } from '../../records/office/users'
import { report, reportMessage, reportModule } from '../../records/office/reports'
import { reportLibrary } from './reportLibrary'

const files = (...names: string[]) =>
  JSON.stringify(names.map((name) => ({ name, size: 15, url: `/static/demo/${name}` })))

interface ReportSeed {
  author: string
  /** Days ago. */
  ago: number
  /** Values for the fields of the template, in their order. */
  answers: string[]
  /** Comments by employees, or by the administrator if the author is ''. */
  comments?: [author: string, content: string][]
  /** The administrator hasn't read the report. */
  isNew?: true
}

/** Returns the reports by the name of their template. `day` returns the date a number of days ago. */
const createSeeds = (day: (ago: number) => string): Record<string, ReportSeed[]> => ({
  日报: [
    {
      author: '陆远',
      ago: 6,
      answers: ['给云杉咖啡送咖啡豆 12 袋\n补了两个货架的标签', '盘点冷藏柜', '', files('shop.jpg')],
      comments: [
        ['', '标签还差几个?'],
        ['陆远', '最下面一层的八个,明天补齐。'],
      ],
    },
    { author: '沈嘉言', ago: 5, answers: ['花材到货 36 箱,已入库', '整理退货', '缺一台手持扫码枪', ''] },
    { author: '陆远', ago: 2, answers: ['补齐货架标签', '拜访蓝湾健身', '', ''], isNew: true },
    {
      author: '沈嘉言',
      ago: 1,
      answers: ['退货整理完,共 4 单', '给展台备花材', '', files('market.jpg', 'note.jpg')],
      isNew: true,
    },
  ],
  周报: [
    {
      author: '周禾',
      ago: 4,
      answers: [
        `${day(10)}~${day(4)}`,
        '门店零售比上周多一成',
        '28640',
        '回访三家老客户',
        files('warranty.pdf'),
      ],
    },
  ],
  客户拜访: [
    {
      author: '韩冬',
      ago: 3,
      answers: ['南山小学', day(3), '上门', '花材,办公用品', '确定美术节的布展时间', files('school.jpg')],
      comments: [
        ['', '布展那天几个人去?'],
        ['韩冬', '三个人,带一辆车。'],
      ],
    },
  ],
  门店巡检: [
    { author: '方至诚', ago: 8, answers: ['文二路店', '良好', '2', files('shop.jpg', 'van.jpg'), ''] },
  ],
})

/**
 * Adds demo data: templates for work reports, and reports of employees with comments. The employees of the sample company
 * and the demo data of the feature `users` have to exist.
 */
export function seedReports({ administrator, daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(40))
  const { company, user: founder } = administrator
  const colleague = company.first(user, { real_name: '沈砚' })!
  const receiver = { user_id: colleague.id, user_name: displayName(colleague) }
  const seedsByTemplate = createSeeds(daysAgo)
  reportLibrary.forEach(({ id: _, ...template }, index) => {
    const {
      id: module_id,
      field_list,
      module_name,
    } = start.save(reportModule, {
      ...template,
      status: templateStatuses.inUse,
      sort_id: index + 1,
      report_user_list: index < 2 ? [receiver] : [],
    })
    for (const { author, ago, answers, comments = [], isNew } of seedsByTemplate[module_name] ?? []) {
      const timeAt = (hour: number) => `${daysAgo(ago)} ${hour}:12:00`
      const employeeBook = new Book(start.db, start.id, { user: { id: 0, name: author }, now: timeAt(17) })
      const { id } = employeeBook.save(report, {
        module_id,
        title: `${author}的${module_name}`,
        employee_id: start.first(employee, { real_name: author })!.id,
        field_list: field_list.map(({ field_title, control_type }, index) => ({
          field_title,
          control_type,
          field_value: answers[index] ?? '',
        })),
      })
      if (!isNew) markAsRead(bookOn(daysAgo(ago)), id)
      comments.forEach(([name, content], hours) => {
        const commenter = name ? { id: 0, name } : { id: founder.id, name: displayName(founder) }
        const book = new Book(start.db, start.id, { user: commenter, now: timeAt(18 + hours) })
        const comment = book.save(reportMessage, { report_id: id, user_name: commenter.name, content })
        // The latest comments stay unread.
        if (ago > 3) markAsRead(bookOn(daysAgo(ago)), comment.id)
      })
    }
  })
  start.save(reportModule, { ...reportLibrary[3]!, module_name: '设备检查', status: 0, sort_id: 9 })
}

import { Book, markAsRead, user } from '../../core'
import type { SeedContext } from '../../sampleData'
import { employee } from '../../records/basics/staff'
import { nameOf } from '../../records/office/people'
import { report, reportMessage, reportModule } from '../../records/office/reports'
import { reportLibrary } from './reportLibrary'

const files = (...names: string[]) =>
  JSON.stringify(names.map((name) => ({ name, size: 15, url: `/static/demo/${name}` })))

interface Filed {
  by: string
  /** Days ago. */
  ago: number
  /** What it answers to the questions of its template, in their order. */
  answers: string[]
  /** What was said about it: by somebody of the staff, or '' for the administrator. */
  talk?: [by: string, content: string][]
  /** The administrator has not opened it. */
  isNew?: true
}

/** Reports of the staff by the name of their template. */
const filed = (day: (ago: number) => string): Record<string, Filed[]> => ({
  日报: [
    {
      by: '陆远',
      ago: 6,
      answers: ['给云杉咖啡送咖啡豆 12 袋\n补了两个货架的标签', '盘点冷藏柜', '', files('shop.jpg')],
      talk: [
        ['', '标签还差几个?'],
        ['陆远', '最下面一层的八个,明天补齐。'],
      ],
    },
    { by: '沈嘉言', ago: 5, answers: ['花材到货 36 箱,已入库', '整理退货', '缺一台手持扫码枪', ''] },
    { by: '陆远', ago: 2, answers: ['补齐货架标签', '拜访蓝湾健身', '', ''], isNew: true },
    {
      by: '沈嘉言',
      ago: 1,
      answers: ['退货整理完,共 4 单', '给展台备花材', '', files('market.jpg', 'note.jpg')],
      isNew: true,
    },
  ],
  周报: [
    {
      by: '周禾',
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
      by: '韩冬',
      ago: 3,
      answers: ['南山小学', day(3), '上门', '花材,办公用品', '确定美术节的布展时间', files('school.jpg')],
      talk: [
        ['', '布展那天几个人去?'],
        ['韩冬', '三个人,带一辆车。'],
      ],
    },
  ],
  门店巡检: [{ by: '方至诚', ago: 8, answers: ['文二路店', '良好', '2', files('shop.jpg', 'van.jpg'), ''] }],
})

/** The company's own templates, with what the staff has reported and the administrator has read. */
export function reports({ administrator, daysAgo, bookOn }: SeedContext): void {
  const start = bookOn(daysAgo(40))
  const { company, user: founder } = administrator
  const colleague = company.first(user, { real_name: '沈砚' })!
  const receiver = { user_id: colleague.id, user_name: nameOf(colleague) }
  const all = filed(daysAgo)
  reportLibrary.forEach(({ id: _, ...template }, index) => {
    const {
      id: module_id,
      field_list,
      module_name,
    } = start.save(reportModule, {
      ...template,
      status: 1,
      sort_id: index + 1,
      report_user_list: index < 2 ? [receiver] : [],
    })
    for (const { by, ago, answers, talk = [], isNew } of all[module_name] ?? []) {
      const at = (hour: number) => `${daysAgo(ago)} ${hour}:12:00`
      const staff = new Book(start.db, start.id, { user: { id: 0, name: by }, now: at(17) })
      const { id } = staff.save(report, {
        module_id,
        title: `${by}的${module_name}`,
        employee_id: start.first(employee, { real_name: by })!.id,
        field_list: field_list.map(({ field_title, control_type }, place) => ({
          field_title,
          control_type,
          field_value: answers[place] ?? '',
        })),
      })
      if (!isNew) markAsRead(bookOn(daysAgo(ago)), id)
      talk.forEach(([name, content], place) => {
        const who = name ? { id: 0, name } : { id: founder.id, name: nameOf(founder) }
        const book = new Book(start.db, start.id, { user: who, now: at(18 + place) })
        const said = book.save(reportMessage, { report_id: id, user_name: who.name, content })
        // The last word of the latest talk is news.
        if (ago > 3) markAsRead(bookOn(daysAgo(ago)), said.id)
      })
    }
  })
  start.save(reportModule, { ...reportLibrary[3]!, module_name: '设备检查', status: 0, sort_id: 9 })
}

import { Book } from '../core'
import { feedback } from '../records/office/feedback'
import type { SeedContext } from './'

/** Adds a sample question to the support team, with the team's answer. */
export function seedFeedback({ administrator, daysAgo }: SeedContext): void {
  const { db, id, actor } = administrator.company
  const company = new Book(db, id, { ...actor, now: `${daysAgo(20)} 10:30:00` })
  const add_time = `${daysAgo(20)} 10:42:00`
  const content = '您好！月报表在“功能 - 统计报表”里，选择月份后就能看到每个分类的合计。'
  company.save(feedback, {
    title: '意见反馈',
    category_name: '意见',
    content: '在哪里可以看到上个月每个分类花了多少钱？',
    replies: [{ is_ov_manager: 1, add_time, content, images: [] }],
    is_solved: 1,
  })
}

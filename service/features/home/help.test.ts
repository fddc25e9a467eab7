import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { Actions, Context } from '../../actions'
import { accountBook, Book, openDatabase } from '../../core'
import { UserService } from '../books/settings'
import { ArticleService } from './help'

const actions: Actions = ArticleService
const ask = (action: string, fields = {}): any => actions[action]!(fields, {} as Context)

test('every article that the app requests exists, and no other files can be read', () => {
  const company = new Book(openDatabase(), 5, { user: { id: 1, name: '' }, now: '' })
  const book = company.save(accountBook, { book_name: '账本' })
  const { top_nav_list }: any = UserService.GetBookTopNavigationList!({}, { company, book } as any)
  const areas = top_nav_list.map(({ nav_name }: any) => nav_name)
  for (const call_alias of ['registerprotocol', 'userprivacy', 'contract', 'invoice', ...areas])
    expect(ask('GetSingleArticle', { call_alias }).Content, call_alias).toContain('<p>')
  for (const call_alias of ['', '../preface', '../documents/1-first-day'])
    expect(() => ask('GetSingleArticle', { call_alias })).toThrow('文章不存在')
})

test('help documents are paged, and each has a title', () => {
  const { ArticleList, RecordCount, Preface } = ask('GetArticleList', { pageSize: '3', pageIndex: '2' })
  expect(Preface).toBeTruthy()
  expect(ArticleList.map((row: any) => row.ArticleId)).toEqual([4, 5, 6])
  for (let articleId = 1; articleId <= RecordCount; articleId++) {
    const { Title, Content } = ask('GetArticleInfo', { articleId: `${articleId}` }).ArticleInfo
    expect(Title).toMatch(/^[^<>]+$/)
    expect(Content).toContain('<p>')
  }
})

test('the manual has no broken links', () => {
  const pages = readdirSync('public/manual').filter((file) => file.endsWith('.html'))
  for (const page of pages)
    for (const [, path] of readFileSync(`public/manual/${page}`, 'utf8').matchAll(
      /(?:href|src)="(\/\w[^"]*)"/g,
    ))
      expect(existsSync(`public${path}`), `${page}: ${path}`).toBe(true)
})

import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { defaultContacts } from '../../../src/shared/about'
import { type Actions, signedInAction, publicAction } from '../../actions'
import { refuse } from '../../core'
import { parsePage } from '../../core/query'

// What the service tells about the app: plain files in service/content/.

const content = new URL('./content/', import.meta.url)
const text = (file: string) => readFileSync(new URL(file, content), 'utf8').trim()
/** The files of a folder by their names. */
const folder = (name: string) =>
  new Map(
    readdirSync(new URL(`${name}/`, content))
      .toSorted()
      .map((file) => [basename(file, '.html'), text(`${name}/${file}`)]),
  )

/** By alias. The areas of the function menu go by their `nav_name`, with or without its ending. */
const articles = folder('articles')

/** `12-title.html`: the number is the document's id, and its first line the title. */
const documents = [...folder('documents')].map(([name, html]) => {
  const [, Title = '', Content = ''] = /^<h1>(.*?)<\/h1>\s*([^]*)$/.exec(html) ?? []
  return { ArticleId: Number.parseInt(name), Title, Content }
})

export const ArticleService = {
  GetSingleArticle: publicAction(({ call_alias = '' }) => ({
    Content: articles.get(call_alias.replace(/_main$/, '')) ?? refuse('文章不存在'),
  })),

  GetArticleList: signedInAction((fields) => {
    const { size, offset } = parsePage(fields)
    return {
      Preface: text('preface.txt'),
      ArticleList: documents
        .slice(offset, offset + size)
        .map(({ ArticleId, Title }) => ({ ArticleId, Title })),
      RecordCount: documents.length,
    }
  }),

  GetArticleInfo: publicAction(({ articleId }) => ({
    ArticleInfo: documents.find(({ ArticleId }) => ArticleId === Number(articleId)) ?? refuse('文章不存在'),
  })),
} satisfies Actions

export const AppService = {
  GetVersionList: signedInAction(() => ({ VersionList: JSON.parse(text('versions.json')) })),
} satisfies Actions

export const UserService = {
  GetCustomerService: publicAction(() => ({ CustomerService: defaultContacts })),
} satisfies Actions

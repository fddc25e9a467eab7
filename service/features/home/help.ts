import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { defaultContacts } from '../../../src/shared/about'
import { type Actions, signedInAction, publicAction } from '../../actions'
import { refuse } from '../../core'
import { parsePage } from '../../core/query'

// Help texts and legal texts about the app, from the files in ./content/.

const content = new URL('./content/', import.meta.url)
const readText = (file: string) => readFileSync(new URL(file, content), 'utf8').trim()
/** Reads all files of a folder. Returns their texts by name, without the ending .html. */
const readFolder = (name: string) =>
  new Map(
    readdirSync(new URL(`${name}/`, content))
      .toSorted()
      .map((file) => [basename(file, '.html'), readText(`${name}/${file}`)]),
  )

/** Articles by their alias. The function menu requests its help by `nav_name`, sometimes with `_main` at the end. */
const articles = readFolder('articles')

/** Files are named `12-title.html`: the number is the document's id. The first line contains the title. */
const documents = [...readFolder('documents')].map(([name, html]) => {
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
      Preface: readText('preface.txt'),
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
  GetVersionList: signedInAction(() => ({ VersionList: JSON.parse(readText('versions.json')) })),
} satisfies Actions

export const UserService = {
  GetCustomerService: publicAction(() => ({ CustomerService: defaultContacts })),
} satisfies Actions

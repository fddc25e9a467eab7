import { type Actions, type Context, adminAction, publicAction } from '../../actions'
import {
  Book,
  type Dataset,
  type CopyCounts,
  type RequestFields,
  type Scope,
  accountBook,
  datasets,
  clearDatasets,
  createCopier,
  eraseBook,
  markDeletedInSettings,
  parseList,
  logOperation,
  refuse,
  requireClearable,
  role,
  user as users,
  dryRun,
} from '../../core'
import { startBook } from '../../records/goods/newBook'
import { freeSerials, surplusSerials } from '../../records/goods/serials'
import { freeWork } from '../../records/making/work'
import { changeAccess } from '../../records/office/people'
import { proveNumber, provenAdministrator } from '../../records/office/verifyCodes'
import { removeBook } from './books'

const entries = Object.entries(datasets) as [Dataset, (typeof datasets)[Dataset] & { copyCode?: number }][]

/** A code counts only when it went to the administrator's own number. */
function proveOwn(context: Context, fields: RequestFields): void {
  const { user_name } = context.user
  if (fields.loginName !== user_name) refuse('请使用当前账号的手机号验证')
  proveNumber(context, 5, user_name, fields)
}

/** What is ticked in a list of modules: something at least. */
function tickedIn(module_list = ''): Dataset[] {
  const ticked = parseList(module_list, 'module_list')
    .flatMap(({ child }) => parseList(child ?? '', 'child'))
    .filter(({ is_checked }) => Number(is_checked) === 1)
  const chosen = entries.map(([data]) => data).filter((data) => ticked.some((each) => each.data === data))
  return chosen.length ? chosen : refuse('请选择要清除的数据')
}

export const UserService = {
  /**
   * What the book holds, by modules; at first all of it is ticked. Whoever sends it back with his ticks is told what stands in
   * their way, before he has to prove anything.
   */
  GetBookModuleList: adminAction(({ module_list }, { db, book }) => ({
    module_list: [...new Set(entries.map(([, { module }]) => module))].map((title) => ({
      title,
      child: entries
        .filter(([, { module }]) => module === title)
        .map(([data, each]) => ({ title: each.title, data, is_checked: 1 })),
    })),
    in_the_way: (module_list && dryRun(db, () => requireClearable(book, tickedIn(module_list)))) || '',
  })),

  ClearBookModuleData: adminAction((fields, context) => {
    const { book, company, discardFiles } = context
    const chosen = tickedIn(fields.module_list)
    // What a stock take has found short stays so, unless it goes as well.
    const short = chosen.includes('stock') ? undefined : surplusSerials(book)
    const files = clearDatasets(book, chosen)
    startBook(book, (data) => chosen.includes(data))
    if (chosen.includes('wages')) freeWork(book)
    freeSerials(book, short)
    // What stands in the way of it uses up no code.
    proveOwn(context, fields)
    discardFiles?.(files)
    tell(company, '清除账本数据', book, chosen.map((data) => datasets[data].title).join('、'))
  }),

  DeleteBookWithVerificationCode: adminAction((fields, context) => {
    removeBook(context)
    proveOwn(context, fields)
  }),

  /** Without a session: the code proves who asks. */
  ClearData: publicAction((fields, { db, now, discardFiles }) => {
    const { company } = provenAdministrator({ db, now }, 5, fields.loginName ?? '', fields)
    const { id } = company.get(accountBook, fields.book_id)
    const book = new Book(db, id, company.actor)
    markDeletedInSettings(book)
    const files = eraseBook(book)
    discardFiles?.(files)
    startBook(book)
    tell(company, '清除账本数据', book, '全部数据')
  }),

  CopyBookData: adminAction(({ target_books = '', copy_modules = '' }, context) => {
    const { book, company } = context
    const codes = copy_modules.split(',').map(Number)
    const chosen = entries
      .filter(([, { copyCode }]) => copyCode && codes.includes(copyCode))
      .map(([data]) => data)
    const targets = target_books.split(',').filter((id) => Number(id) !== book.id && id)
    if (!targets.length) refuse('请选择目标账本')
    if (!chosen.length && !codes.includes(rightsCode)) refuse('请选择复制的数据模块')
    const copy = (id: string) => {
      const { id: target, book_name } = company.get(accountBook, id)
      const copying = createCopier(book, new Book(company.db, target, company.actor))
      const accounts = codes.includes(rightsCode) ? copyRights(context, target, copying.copyOf) : 0
      copying.copy(chosen)
      return `${book_name}: ${accountOf(copying.copied, accounts)}`
    }
    const told = changeAccess(context, () => targets.map(copy))
    for (const line of told) logOperation(company, '复制账本数据', line)
    return { ReturnMessage: told.join('\n') }
  }),
} satisfies Actions

const tell = (company: Book, action: string, { id }: Book, what: string) =>
  logOperation(company, action, `${company.get(accountBook, id).book_name}: ${what}`.slice(0, 200))

/** The rights of sub-accounts stand among the data that can be copied, but in no book. */
const rightsCode = 1

/** What was copied, for people. */
function accountOf(copied: CopyCounts, accounts: number): string {
  const parts = [
    ...(accounts ? [`子账号权限${accounts}个`] : []),
    ...[...copied].map(([data, count]) => `${datasets[data].title}${count}条`),
  ]
  return parts.join('、') || '没有新的数据'
}

/**
 * Whoever has no rights in the other book yet gets those that they have here, and with them what they may see: without
 * that the book would show them everything.
 */
function copyRights({ company, book }: Context, target: number, copyOf: (id: number) => number): number {
  const lacks = (rights: Record<number, object>) =>
    Object.keys(rights[book.id] ?? {}).length > 0 && !Object.keys(rights[target] ?? {}).length
  for (const each of company.all(role))
    if (lacks(each.rights))
      company.patch(role, each.id, { rights: { ...each.rights, [target]: each.rights[book.id]! } })
  let count = 0
  for (const each of company.all(users)) {
    const scope = each.scopes[book.id]
    const gains = lacks(each.rights)
    if (!gains && (!scope || each.scopes[target])) continue
    company.patch(users, each.id, {
      ...(gains && { rights: { ...each.rights, [target]: each.rights[book.id]! } }),
      ...(scope && !each.scopes[target] && { scopes: { ...each.scopes, [target]: copied(scope, copyOf) } }),
    })
    count++
  }
  return count
}

const copied = (scope: Scope, copyOf: (id: number) => number): Scope => ({
  ...scope,
  classes: Object.fromEntries(
    Object.entries(scope.classes).map(([name, { mode, items }]) => [
      name,
      // What stays behind stays closed: an id of 0 would stand for records that name none.
      { mode, items: items.map((item) => ({ ...item, data_id: copyOf(item.data_id) || item.data_id })) },
    ]),
  ),
})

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
import { addInitialRecords } from '../../records/goods/newBook'
import { removeSurplusSerials, countSurplusSerials } from '../../records/goods/serialNumbers'
import { markWorkUnpaid } from '../../records/production/workReports'
import { changeAccess } from '../../records/office/users'
import { requireMessageCode, verifyAdministrator } from '../../records/office/verifyCodes'
import { removeBook } from './books'

const datasetEntries = Object.entries(datasets) as [
  Dataset,
  (typeof datasets)[Dataset] & { copyCode?: number },
][]

/** Checks the message code for erasing data. It must have been sent to the signed-in administrator's own number. */
function requireOwnMessageCode(context: Context, fields: RequestFields): void {
  const { user_name } = context.user
  if (fields.loginName !== user_name) refuse('请使用当前账号的手机号验证')
  requireMessageCode(context, 5, user_name, fields)
}

/** Returns the datasets that are checked in a list of modules. Refuses an empty selection. */
function parseSelectedDatasets(module_list = ''): Dataset[] {
  const checkedItems = parseList(module_list, 'module_list')
    .flatMap(({ child }) => parseList(child ?? '', 'child'))
    .filter(({ is_checked }) => Number(is_checked) === 1)
  const selected = datasetEntries
    .map(([data]) => data)
    .filter((data) => checkedItems.some((item) => item.data === data))
  return selected.length ? selected : refuse('请选择要清除的数据')
}

export const UserService = {
  /**
   * The datasets that can be cleared, by module; all of them are checked. If the request contains a selection, `in_the_way`
   * says why it can't be cleared, so that the user knows before a code is sent.
   */
  GetBookModuleList: adminAction(({ module_list }, { db, book }) => ({
    module_list: [...new Set(datasetEntries.map(([, { module }]) => module))].map((title) => ({
      title,
      child: datasetEntries
        .filter(([, { module }]) => module === title)
        .map(([data, dataset]) => ({ title: dataset.title, data, is_checked: 1 })),
    })),
    in_the_way:
      (module_list && dryRun(db, () => requireClearable(book, parseSelectedDatasets(module_list)))) || '',
  })),

  ClearBookModuleData: adminAction((fields, context) => {
    const { book, company, discardFiles } = context
    const selected = parseSelectedDatasets(fields.module_list)
    // Serial numbers that a stocktake has left in excess of the stock are kept, unless the stock is cleared, too.
    const surplus = selected.includes('stock') ? undefined : countSurplusSerials(book)
    const files = clearDatasets(book, selected)
    addInitialRecords(book, (data) => selected.includes(data))
    if (selected.includes('wages')) markWorkUnpaid(book)
    removeSurplusSerials(book, surplus)
    // The code is checked last, so that a refused request doesn't use it up.
    requireOwnMessageCode(context, fields)
    discardFiles?.(files)
    logBookOperation(company, '清除账本数据', book, selected.map((data) => datasets[data].title).join('、'))
  }),

  DeleteBookWithVerificationCode: adminAction((fields, context) => {
    removeBook(context)
    requireOwnMessageCode(context, fields)
  }),

  /** Works without a session. The message code identifies the administrator. */
  ClearData: publicAction((fields, { db, now, discardFiles }) => {
    const { company } = verifyAdministrator({ db, now }, 5, fields.loginName ?? '', fields)
    const { id } = company.get(accountBook, fields.book_id)
    const book = new Book(db, id, company.actor)
    markDeletedInSettings(book)
    const files = eraseBook(book)
    discardFiles?.(files)
    addInitialRecords(book)
    logBookOperation(company, '清除账本数据', book, '全部数据')
  }),

  CopyBookData: adminAction(({ target_books = '', copy_modules = '' }, context) => {
    const { book, company } = context
    const codes = copy_modules.split(',').map(Number)
    const selected = datasetEntries
      .filter(([, { copyCode }]) => copyCode && codes.includes(copyCode))
      .map(([data]) => data)
    const targets = target_books.split(',').filter((id) => Number(id) !== book.id && id)
    if (!targets.length) refuse('请选择目标账本')
    if (!selected.length && !codes.includes(rightsCopyCode)) refuse('请选择复制的数据模块')
    const copy = (id: string) => {
      const { id: target, book_name } = company.get(accountBook, id)
      const copier = createCopier(book, new Book(company.db, target, company.actor))
      const accounts = codes.includes(rightsCopyCode) ? copyRights(context, target, copier.copyOf) : 0
      copier.copy(selected)
      return `${book_name}: ${describeCopy(copier.copied, accounts)}`
    }
    const results = changeAccess(context, () => targets.map(copy))
    for (const line of results) logOperation(company, '复制账本数据', line)
    return { ReturnMessage: results.join('\n') }
  }),
} satisfies Actions

const logBookOperation = (company: Book, action: string, { id }: Book, details: string) =>
  logOperation(company, action, `${company.get(accountBook, id).book_name}: ${details}`.slice(0, 200))

/**
 * The code for the rights of sub-accounts in `copy_modules`. They belong to no dataset, since users aren't records of a
 * book.
 */
const rightsCopyCode = 1

/** Describes for the user what was copied. */
function describeCopy(copied: CopyCounts, accounts: number): string {
  const parts = [
    ...(accounts ? [`子账号权限${accounts}个`] : []),
    ...[...copied].map(([data, count]) => `${datasets[data].title}${count}条`),
  ]
  return parts.join('、') || '没有新的数据'
}

/**
 * Copies rights and visibility to the target book, for roles and users that have none there. Without the visibility, these
 * users would see all records of the target book. Returns the number of users.
 */
function copyRights({ company, book }: Context, target: number, copyOf: (id: number) => number): number {
  const shouldCopyRights = (rights: Record<number, object>) =>
    Object.keys(rights[book.id] ?? {}).length > 0 && !Object.keys(rights[target] ?? {}).length
  for (const record of company.all(role))
    if (shouldCopyRights(record.rights))
      company.patch(role, record.id, { rights: { ...record.rights, [target]: record.rights[book.id]! } })
  let count = 0
  for (const user of company.all(users)) {
    const scope = user.scopes[book.id]
    const getsRights = shouldCopyRights(user.rights)
    if (!getsRights && (!scope || user.scopes[target])) continue
    company.patch(users, user.id, {
      ...(getsRights && { rights: { ...user.rights, [target]: user.rights[book.id]! } }),
      ...(scope &&
        !user.scopes[target] && { scopes: { ...user.scopes, [target]: copyScope(scope, copyOf) } }),
    })
    count++
  }
  return count
}

const copyScope = (scope: Scope, copyOf: (id: number) => number): Scope => ({
  ...scope,
  classes: Object.fromEntries(
    Object.entries(scope.classes).map(([name, { mode, items }]) => [
      name,
      // Records that weren't copied keep their old id, which matches nothing. An id of 0 would match records without a
      // reference.
      { mode, items: items.map((item) => ({ ...item, data_id: copyOf(item.data_id) || item.data_id })) },
    ]),
  ),
})

import { auditModes } from '../../../src/shared/approvals'
import { messageCodeTypes } from '../../../src/shared/users'
import { type Actions, type Context, adminAction, publicAction } from '../../actions'
import {
  Book,
  type Dataset,
  type CopyCounts,
  type RequestFields,
  type Scope,
  accountBook,
  auditSetting,
  datasets,
  clearDatasets,
  createCopier,
  eraseBook,
  markDeletedInSettings,
  parseList,
  pickFields,
  logOperation,
  refuse,
  requireClearable,
  role,
  user as users,
  dryRun,
} from '../../core'
import { companyUsers } from '../../core/approvals'
import { addInitialRecords } from '../../records/goods/newBook'
import { removeSurplusSerials, countSurplusSerials } from '../../records/goods/serialNumbers'
import { type AuditSetting, scopedApproversField } from '../../records/office/scopedApprovers'
import { changeAccessAndReassignApprovals } from '../../records/office/users'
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
  requireMessageCode(context, messageCodeTypes.clearBook, user_name, fields)
}

/** Returns the datasets that are checked in a list of modules. Refuses an empty selection. */
function parseSelectedDatasets(module_list = ''): Dataset[] {
  const checkedItems = parseList(module_list, 'module_list')
    .flatMap(({ child }) => parseList(child ?? '', 'child'))
    .filter(({ is_checked }) => Number(is_checked) === 1)
  const selected = datasetEntries
    .map(([name]) => name)
    .filter((name) => checkedItems.some(({ data }) => data === name))
  return selected.length ? selected : refuse('请选择要清除的数据')
}

export const UserService = {
  /**
   * The datasets that can be cleared, by module. None is preselected, so that users clear only what they have
   * chosen. If the request contains a selection, `in_the_way` says why it can't be cleared, before a code is sent.
   */
  GetBookModuleList: adminAction(({ module_list }, { db, book }) => {
    const modules = [...new Set(datasetEntries.map(([, { module }]) => module))]
    const refusalText =
      module_list && dryRun(db, () => requireClearable(book, parseSelectedDatasets(module_list)))
    return {
      module_list: modules.map((title) => ({
        title,
        child: datasetEntries
          .filter(([, { module }]) => module === title)
          .map(([name, dataset]) => ({ title: dataset.title, data: name, is_checked: 0 })),
      })),
      in_the_way: refusalText || '',
    }
  }),

  ClearBookModuleData: adminAction((fields, context) => {
    const { book, company, discardFiles } = context
    const selected = parseSelectedDatasets(fields.module_list)
    // A stocktake may have left more serial numbers than pieces. They stay, unless the stock is cleared, too.
    const earlierSurplus = selected.includes('stock') ? undefined : countSurplusSerials(book)
    const files = clearDatasets(book, selected)
    addInitialRecords(book, (dataset) => selected.includes(dataset))
    removeSurplusSerials(book, { except: earlierSurplus })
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
    const { company } = verifyAdministrator(
      { db, now },
      messageCodeTypes.clearBook,
      fields.loginName ?? '',
      fields,
    )
    const { id } = company.get(accountBook, fields.book_id)
    const book = new Book(db, id, company.actor)
    // Permissions of users can contain records of the book. They keep the names of these records, marked as deleted.
    markDeletedInSettings(book)
    const files = eraseBook(book)
    discardFiles?.(files)
    addInitialRecords(book)
    logBookOperation(company, '清除账本数据', book, '全部数据')
  }),

  CopyBookData: adminAction(({ target_books = '', copy_modules = '' }, context) => {
    const { book, company } = context
    const selectedCodes = copy_modules.split(',').map(Number)
    const selectedDatasets = datasetEntries
      .filter(([, { copyCode }]) => copyCode && selectedCodes.includes(copyCode))
      .map(([name]) => name)
    const shouldCopyRights = selectedCodes.includes(rightsCopyCode)
    const targetIds = target_books.split(',').filter((id) => Number(id) !== book.id && id)
    if (!targetIds.length) refuse('请选择目标账本')
    if (!selectedDatasets.length && !shouldCopyRights) refuse('请选择复制的数据模块')

    /** Copies to one book. Returns a text that says what was copied. */
    const copyTo = (targetId: string) => {
      const { id, book_name } = company.get(accountBook, targetId)
      const target = new Book(company.db, id, company.actor)
      const copier = createCopier(book, target)
      const userCount = shouldCopyRights ? copyRights(context, id, copier.copyOf) : 0
      if (shouldCopyRights) copyApprovers(book, target, copier.copyOf)
      copier.copy(selectedDatasets)
      return `${book_name}: ${describeCopy(copier.copied, userCount)}`
    }
    const results = changeAccessAndReassignApprovals(context, () => targetIds.map(copyTo))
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
function describeCopy(copied: CopyCounts, userCount: number): string {
  const parts = [
    ...(userCount ? [`子账号权限${userCount}个`] : []),
    ...[...copied].map(([dataset, count]) => `${datasets[dataset].title}${count}条`),
  ]
  return parts.join('、') || '没有新的数据'
}

/**
 * Copies rights and visibility to the target book, for roles that have no rights there and users who couldn't open it before.
 * Without the visibility, these users would see all records of the target book. Returns the number of users.
 *
 * `copyOf` returns the id that a record has in the target book. It copies the record if necessary.
 */
function copyRights({ company, book }: Context, targetId: number, copyOf: (id: number) => number): number {
  const hasRightsOnlyHere = (rights: Record<number, object>) =>
    Object.keys(rights[book.id] ?? {}).length > 0 && !Object.keys(rights[targetId] ?? {}).length
  const usersBefore = companyUsers(new Book(company.db, targetId, company.actor)) ?? []
  const hadAccess = new Set(usersBefore.filter(({ opens }) => opens).map(({ id }) => id))
  for (const { id, rights } of company.all(role))
    if (hasRightsOnlyHere(rights))
      company.patch(role, id, { rights: { ...rights, [targetId]: rights[book.id]! } })

  let userCount = 0
  for (const { id, rights, scopes } of company.all(users)) {
    const scope = scopes[book.id]
    const needsRights = hasRightsOnlyHere(rights)
    const needsScope = scope && !scopes[targetId]
    if (hadAccess.has(id) || (!needsRights && !needsScope)) continue
    company.patch(users, id, {
      ...(needsRights && { rights: { ...rights, [targetId]: rights[book.id]! } }),
      ...(needsScope && { scopes: { ...scopes, [targetId]: copyScope(scope, copyOf) } }),
    })
    userCount++
  }
  return userCount
}

/**
 * Copies the approvers of each kind of record that has none in the target book. Otherwise the copied users could spend money
 * there without approval. See `copyRights` for `copyOf`.
 */
function copyApprovers(book: Book, target: Book, copyOf: (id: number) => number): void {
  const noTemplate = { module_id: 0 } // Templates of forms aren't copied.
  for (const setting of book.all(auditSetting, { where: noTemplate })) {
    const { workflow_type, audit_mode } = setting
    const existing = target.first(auditSetting, { workflow_type, ...noTemplate })
    if (existing && hasApprovers(existing)) continue
    const field = scopedApproversField(setting)
    const entries = audit_mode === auditModes.separate ? setting[field] : []
    const copiedLists = {
      dept_audit_user_list: [],
      project_audit_user_list: [],
      [field]: entries
        .map((entry) => ({ ...entry, item_id: copyOf(entry.item_id) }))
        .filter(({ item_id }) => item_id), // 0: the department or project was deleted
    }
    target.save(auditSetting, { ...pickFields(auditSetting.shape, setting), ...copiedLists }, existing?.id)
  }
}

/** Returns whether a setting names any approvers: for the whole book, or for the departments or projects to which it applies. */
function hasApprovers(setting: AuditSetting): boolean {
  const entries = setting.audit_mode === auditModes.separate ? setting[scopedApproversField(setting)] : []
  const lists = [setting.audit_user_list, ...entries.map(({ user_list }) => user_list)]
  return lists.flat().some(({ user_id }) => user_id > 0)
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

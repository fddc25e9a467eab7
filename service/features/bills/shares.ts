import { randomBytes } from 'node:crypto'
import { type Actions, type Context, publicAction, signedInAction } from '../../actions'
import { createContextForUser } from '../../context'
import { Book, companiesBookId, jsonPath, kinds, moduleOf, refuse } from '../../core'
import { canSendAmounts, requireVisibleQuotation } from '../../records/deals/dealLinks'
import { share } from '../../records/office/shares'
import { describeForOthers } from './sharedDetails'

// Links that show a record to people outside the company.

/** Finds the kind and the record that a link shares. Sales and purchase contracts have the same `share_type`. */
function findSharedRecord(book: Book, share_type: string | number, data_id: string | number) {
  const shareableKinds = [...kinds.values()].filter(({ shareType }) => shareType === Number(share_type))
  const kind =
    shareableKinds.find((kind) => book.find(kind, data_id)) ?? shareableKinds[0] ?? refuse('该数据暂不能分享')
  return { kind, record: book.find(kind, data_id) }
}

/** Finds the stored key of a shared link, if the record has one. A key opens only this record, until it is replaced. */
function findShare(context: Context, share_type = '', data_id = '') {
  const { book, requireRight, user } = context
  const { kind, record } = findSharedRecord(book, share_type, data_id)
  if (!record || !book.isInvolved(record, user.id)) requireRight(`${moduleOf(kind, record)}.view`)
  if (!record) refuse('数据不存在或已被删除')
  requireVisibleQuotation(context, record)
  // The link shows the amounts.
  if (!canSendAmounts(context, { kind, record })) refuse('暂无该权限')
  const shareFields = { share_type, data_id: record.id }
  return { shareFields, storedShare: book.first(share, shareFields) }
}

/** Creates a key that can't be guessed, so requests with wrong keys need no limit. */
const createShareKey = () => randomBytes(16).toString('hex')

export const UserService = {
  CreateShare: signedInAction(({ share_type, data_id }, context) => {
    const { shareFields, storedShare } = findShare(context, share_type, data_id)
    const { share_key } =
      storedShare ?? context.book.save(share, { ...shareFields, share_key: createShareKey() })
    return { share_key }
  }),

  /** Replaces the key, so that links sent before no longer work. */
  ResetShare: signedInAction(({ share_type, data_id }, context) => {
    const { storedShare } = findShare(context, share_type, data_id)
    if (storedShare) context.book.save(share, { share_key: createShareKey() }, storedShare.id)
  }),

  /** Returns what the page of a shared record shows to anyone with its link. */
  GetSharedRecord: publicAction(({ share_key = '' }, base) => {
    const actor = { user: { id: 0, name: '' }, now: base.now }
    const [found] = new Book(base.db, companiesBookId, actor).query<{ id: number; book: number }>(
      `select id, book from records
       where kind = 'share' and deleted = 0 and fields ->> ${jsonPath(share, 'share_key')} = @share_key`,
      { share_key },
    )
    if (!found) refuse('链接已失效,请向对方索取新的链接')
    // Without a user, this is the context of the administrator, so that nothing is hidden from the sums.
    const context = createContextForUser(0, new Book(base.db, found.book, actor), base)
    const { share_type, data_id } = context.book.get(share, found.id)
    const { kind, record } = findSharedRecord(context.book, share_type, data_id)
    if (!record) refuse('该单据已被对方删除')
    return {
      SharedInfo: {
        company_name: context.settings.company_name,
        ...describeForOthers(context, kind, record),
      },
    }
  }),
} satisfies Actions

import { type Actions, actionWithRight, addOrEditRight, viewAction } from '../../actions'
import { allowedActions, toReply, formatAmount } from '../../core'
import { asset } from '../../records/office/assets'

export const AssetService = {
  GetAssetList: actionWithRight('asset_list.show', (fields, { book }) => {
    const { keyword, category_id, start_time: from, end_time: to, ...page } = fields
    const where = { category_id, add_time: { from, to } }
    const { rows, count, original_value } = book.list(asset, {
      where,
      keyword,
      page,
      sum: ['original_value'],
    })
    return {
      AssetList: rows.map((row) => toReply(asset, row)),
      RecordCount: count,
      total_original_value: formatAmount(original_value),
    }
  }),

  GetAssetInfo: viewAction(asset, 'assetId', (record, { book, hasRight }) => ({
    AssetInfo: { ...toReply(asset, record), action_list: allowedActions(book, asset, record, hasRight) },
  })),

  SaveAsset: actionWithRight(addOrEditRight('asset_list', 'assetId'), ({ assetId, ...fields }, { book }) => ({
    id: book.save(asset, fields, assetId).id,
  })),

  DeleteAsset: actionWithRight('asset_list.delete', ({ assetId }, { book }) => book.remove(asset, assetId)),
} satisfies Actions

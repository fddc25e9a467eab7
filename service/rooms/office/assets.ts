import { type Actions, needs, saving, viewing } from '../../actions'
import { actionsOn, shown, yuan } from '../../books'
import { asset } from '../../records/office/assets'

export const AssetService = {
  GetAssetList: needs('asset_list.show', (fields, { book }) => {
    const { keyword, category_id, start_time: from, end_time: to, ...page } = fields
    const where = { category_id, add_time: { from, to } }
    const { rows, count, original_value } = book.list(asset, {
      where,
      keyword,
      page,
      sum: ['original_value'],
    })
    return {
      AssetList: rows.map((row) => shown(asset, row)),
      RecordCount: count,
      total_original_value: yuan(original_value),
    }
  }),

  GetAssetInfo: viewing(asset, 'assetId', (found, { book, may }) => ({
    AssetInfo: { ...shown(asset, found), action_list: actionsOn(book, asset, found, may) },
  })),

  SaveAsset: needs(saving('asset_list', 'assetId'), ({ assetId, ...fields }, { book }) => ({
    id: book.save(asset, fields, assetId).id,
  })),

  DeleteAsset: needs('asset_list.delete', ({ assetId }, { book }) => book.remove(asset, assetId)),
} satisfies Actions

import { expect, test } from 'vitest'
import { rightsFor } from '../../core'
import { category } from '../../records/masterData/categories'
import { openCompany } from '../../testing'

test('the total value of assets covers all matches, not only the current page', () => {
  const { ask, addUser, book } = openCompany()
  const [office, furniture] = ['办公设备', '家具'].map(
    (category_name) => book.first(category, { category_name })!.id,
  )
  const save = (asset_name: string, category_id: number, original_value: number | string) =>
    ask('AssetService.SaveAsset', { asset_name, category_id, quantity: 2, original_value }).id
  const id = save('打印机', office!, 1899.5)
  save('货架', furniture!, 7920)
  save('电脑', office!, 24500)

  const list = (fields = {}) => {
    const { AssetList, ...rest } = ask('AssetService.GetAssetList', { pageSize: 1, ...fields })
    return [
      AssetList.map(({ asset_name }: { asset_name: string }) => asset_name),
      rest.RecordCount,
      rest.total_original_value,
    ]
  }
  expect(list({ pageIndex: 2 })).toEqual([['货架'], 3, '34319.50'])
  expect(list({ category_id: office, keyword: '打印' })).toEqual([['打印机'], 1, '1899.50'])
  expect(list({ start_time: '2026-03-16', end_time: '2026-03-16' })).toEqual([[], 0, '0.00'])
  expect(() => save('椅子', furniture!, 0)).toThrow('请填写资产原始值')

  const reader = addUser(rightsFor(['asset_list'], ['show', 'view', 'edit']))
  const { action_list } = reader.ask('AssetService.GetAssetInfo', { assetId: id }).AssetInfo
  expect(action_list).toMatchObject({ edit: '1', delete: '0' })
  expect(() => reader.ask('AssetService.DeleteAsset', { assetId: id })).toThrow('暂无该权限')
})

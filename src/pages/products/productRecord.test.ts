import { expect, test } from 'vitest'
import { deletionQuestion, productChecks, requiredProductFieldChecks, unitSummary } from './productRecord'

const complete = { product_name: '花盆', category_name: '花卉', unit: '个', sale_price: '50' }
const findErrors = (product: object, switches?: Record<string, number>) =>
  [
    ...productChecks({ ...complete, ...product }),
    ...requiredProductFieldChecks({ ...complete, ...product }, switches ?? {}),
  ]
    .filter((check) => typeof check !== 'function' && check[0])
    .map((check) => (check as unknown[])[1])

test.each([
  [{}, []],
  [{ sales_commission_amount: '50', sales_commission_rate: '100' }, []],
  [{ sales_commission_amount: '50.01' }, ['销售提成金额不能大于销售金额并且不能小于0']],
  [{ sale_price: '', technical_installation_fee: '1' }, ['技术金额不能大于销售金额并且不能小于0']],
  [{ technical_installation_fee_rate: '100.5' }, ['技术费比率不能大于100并且不能小于0']],
  [{ product_name: '', unit: '' }, ['请填写产品名称', '请选择产品单位']],
])('%j has the errors %j', (product, texts) => {
  expect(findErrors(product)).toEqual(texts)
})

test('requires only fields that are shown, and accepts a typed 0', () => {
  const required = { is_product_barcode_required: 1, is_product_stock_forewarn_required: 1 }
  expect(findErrors({}, required)).toEqual([])
  const shown = { ...required, is_product_barcode_show: 1, is_product_stock_forewarn_show: 1 }
  expect(findErrors({ bar_code: '', stock_min: '0', stock_max: '' }, shown)).toEqual([
    '请填写产品条码',
    '请输入库存预警',
  ])
  expect(findErrors({ bar_code: '0', stock_min: '0', stock_max: '9' }, shown)).toEqual([])
})

test('lists the units of a product only if it has several', () => {
  const units = { unit: '个', vice_unit1: '盒', vice_unit2: '', vice_unit3: '箱' }
  expect(unitSummary({ ...units, is_multi_unit: 1 })).toBe('个:盒:箱')
  expect(unitSummary({ ...units, is_multi_unit: 0 })).toBe('个')
})

test.each([
  [[0, 0], '确定删除吗?'],
  [[0, 2.5], '该产品还有库存2.5个,确定删除吗?'],
  [[5, -5], '该产品还有库存0个(仓库1 5个、仓库2 -5个),确定删除吗?'],
  [[1, 1, 1, 1], '该产品还有库存4个(仓库1 1个、仓库2 1个、仓库3 1个等4个仓库),确定删除吗?'],
])('with the stock %j, the question before a product is deleted is %s', (counts, question) => {
  const warehouse_list = counts.map((stock_count, index) => ({
    warehouse_name: `仓库${index + 1}`,
    stock_count,
  }))
  const stock_count = counts.reduce((sum, count) => sum + count, 0)
  expect(deletionQuestion('确定删除吗?', { unit: '个', stock_count, warehouse_list })).toBe(question)
})

import { beforeEach, expect, test } from 'vitest'
import { balance, rightsFor } from '../../core'
import { type TestCompany, type Reply, openCompany } from '../../testing'
import { product, warehouse } from '../../records/goods/products'

let opened: TestCompany
let ask: TestCompany['ask']
let [main, shop, category] = [0, 0, 0]
const stock = (action: string, fields?: object) => ask(`StockService.${action}`, fields)
const tree = (more: object = {}): Reply[] =>
  ask('CategoryService.GetMultiCategoryList', { category_type: 'producttype', ...more }).MultiCategoryList

beforeEach(() => {
  opened = openCompany()
  ask = opened.ask
  main = opened.book.first(warehouse)!.id
  shop = stock('SaveWarehouse', { warehouse_name: '门店', sort_id: 2 }).id
  category = tree({ unclassified: 1 })[0]!.category_id
})

const addProduct = (product_name: string, fields: object = {}): number =>
  stock('SaveProduct', { product_name, category_id: category, unit: '个', sale_price: 10, ...fields }).id
const info = (productId: number) => stock('GetProductInfo', { productId }).ProductInfo
const listNames = (fields: object = {}) =>
  stock('GetProductList', fields).ProductList.map((row: Reply) => row.product_name)
const stockOf = (item: number, party?: number) =>
  balance(opened.book, 'stock', { item, ...(party && { party }) }).quantity

test('a save replaces the opening stock only for the warehouses that it contains, and empty prices stay empty', () => {
  const id = addProduct('花盆', {
    [`warehouse_stock_${main}`]: 8,
    [`warehouse_stock_${shop}`]: 2.5,
    stock_min: '',
  })
  stock('SaveProduct', { productId: id, [`warehouse_stock_${shop}`]: 4, sale_price: 0.00000012 })
  expect(info(id)).toMatchObject({
    product_type: '1',
    sale_price: '0.00000012',
    purchase_price: '',
    stock_min: '',
    stock_count: '12',
    category_name: '默认分类',
    warehouse_list: [
      { stock_count_init: 8, stock_count: 8 },
      { stock_count_init: 4, stock_count: 4 },
    ],
  })
  expect(
    stock('GetWarehouseList', { productId: id }).WarehouseList.map((row: Reply) => row.init_stock_count),
  ).toEqual([8, 4])
})

test('the picker shows a product in its default unit, with a price and a stock for each unit', () => {
  const id = addProduct('花盆', {
    [`warehouse_stock_${main}`]: 30,
    [`warehouse_stock_${shop}`]: 6,
    purchase_price: 4,
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 12,
    vice_unit_is_default1: 1,
    vice_unit_sale_price1: 100,
    vice_unit_purchase_price1: '',
  })
  const [row] = stock('SelectProduct', { warehouse_id: main }).ProductList
  expect(row).toMatchObject({ id, unit: '箱', sale_price: '100', purchase_price: '48', stock_count: '2.5' })
  expect(row.unit_list).toMatchObject([{ vice_unit: '个', stock_count: '30' }, { vice_unit: '箱' }])
  expect(stock('SelectProduct').ProductList[0].stock_count).toBe('3')
  expect(stock('UpdateProductStockCount', { productId: id, warehouse_id: shop }).stock_count).toBe(6)

  const twice = { vice_unit2: '箱', vice_unit_ratio2: 10 }
  expect(() => stock('SaveProduct', { productId: id, ...twice })).toThrow('换算倍数必须一致')
  // Users without rights to prices see the products, but no prices.
  const seen = opened.addUser().ask('StockService.SelectProduct').ProductList[0]
  expect([seen.product_name, seen.sale_price, seen.purchase_price, seen.unit_list[1].sale_price]).toEqual([
    '花盆',
    '',
    '',
    '',
  ])
  const seller = opened.addUser(rightsFor(['stock_sale_list'], ['add'])).ask('StockService.SelectProduct')
  expect([seller.ProductList[0].sale_price, seller.ProductList[0].purchase_price]).toEqual(['100', ''])
})

test('a new unit costs as much as its base units until it gets a price of its own', () => {
  // Forms send 0 for the prices of units that aren't in use.
  const unused = { vice_unit1: '', vice_unit_sale_price1: 0, vice_unit_purchase_price1: 0 }
  const productId = addProduct('花盆', { purchase_price: 4, ...unused })
  const box = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 }
  stock('SaveProduct', { productId, ...box })
  const price = () => stock('SelectProduct').ProductList[0].unit_list[1]
  expect(price()).toMatchObject({ vice_unit: '箱', sale_price: '120', purchase_price: '48' })
  stock('SaveProduct', { productId, vice_unit_sale_price1: 100 })
  expect(price()).toMatchObject({ sale_price: '100', purchase_price: '48' })
})

test('lists filter products by type, category and stock, and pickers leave out withdrawn ones', () => {
  const [food, drinks] = (() => {
    const node = (category_name: string, child_data: object[] = []) => ({
      category_name,
      child_data,
      sort_id: 1,
    })
    const category_list = [node('食品', [node('饮料', [node('茶')])])]
    ask('CategoryService.SaveMultiCategory', { category_type: 'producttype', category_list })
    const [top] = tree()
    return [top!.category_id, top!.child_data[0].child_data[0].category_id]
  })()
  addProduct('花盆', { [`warehouse_stock_${main}`]: 1 })
  const tea = addProduct('绿茶', { category_id: drinks })
  addProduct('安装', { product_type: 5 })
  expect(listNames()).toEqual(['花盆', '绿茶'])
  expect(listNames({ product_type: 5 })).toEqual(['安装'])
  expect(listNames({ category_id: food })).toEqual(['绿茶'])
  expect(listNames({ stock_state: 2 })).toEqual(['花盆'])
  expect(listNames({ stock_state: 3 })).toEqual(['绿茶'])
  expect(info(tea).category_name).toBe('食品->饮料->茶')

  const offered = (fields = {}) => stock('SelectProduct', fields).RecordCount
  ask('UserService.SaveCompanyInfo', { select_product_show_zero: 2 })
  expect([
    offered({ op_type_name: '销售出货产品选择' }),
    offered({ op_type_name: '采购进货产品选择' }),
  ]).toEqual([1, 2])
  stock('UpdateProductStatus', { productId: tea, status: 2 })
  expect([offered(), offered({ op_type_name: '盘点产品选择' })]).toEqual([1, 2])
  expect(listNames()).toContain('绿茶')
})

test('a product can’t get the barcode of another one, unless both had it before', () => {
  const pot = addProduct('花盆', { spec: '大号', bar_code: '6901' })
  const stand = addProduct('花架')
  const save = (fields: object) => stock('SaveProduct', { productId: stand, ...fields })
  expect(() => save({ bar_code: '69 01' })).toThrow('[花盆 大号]已使用该条码')
  opened.book.patch(product, stand, { bar_code: '6901' })
  save({ bar_code: '6901', sale_price: 12 })

  stock('DeleteProduct', { productId: pot })
  save({ bar_code: '6902' })
  save({ bar_code: '6901' })
  expect(info(pot)).toMatchObject({ bar_code: '6901', barcode_owner: '花架' })
  stock('RecoveryProduct', { productId: pot })
  expect([info(pot).bar_code, info(stand).bar_code]).toEqual(['', '6901'])
})

test('many products may have the same placeholder for a barcode', () => {
  for (const bar_code of ['无', '0', '０００', '-', 'N/A']) {
    const [first] = ['花盆', '花架'].map((name) => addProduct(name, { bar_code }))
    stock('DeleteProduct', { productId: first })
    stock('RecoveryProduct', { productId: first })
    expect(info(first!).bar_code).toBe(bar_code)
  }
})

test('a product in the recycle bin keeps its stock, and can’t be deleted while it is in use', () => {
  const pot = addProduct('花盆', { [`warehouse_stock_${main}`]: 9 })
  const stand = addProduct('花架', { [`warehouse_stock_${main}`]: 9 })
  const fields = { product_name: '花架套装', category_id: category, unit: '套' }
  const part = (product_id: number, quantity = 1) => ({ product_id, unit: '个', quantity })
  stock('SaveProductAssemble', { ...fields, product_data: [part(pot)] })
  for (const productId of [pot, stand]) {
    expect(() => stock('DeleteProductEntirely', { productId })).toThrow('回收站')
    stock('DeleteProduct', { productId })
  }
  expect([listNames(), listNames({ is_recycle_bin: 1 }).length, stockOf(pot)]).toEqual([['花架套装'], 2, 9])
  // A normal save can't restore it from the bin.
  stock('SaveProduct', { productId: pot, is_recycle_bin: 0 })
  expect(listNames()).toEqual(['花架套装'])
  expect(() => stock('DeleteProductEntirely', { productId: pot })).toThrow('该产品已被使用,不能删除')
  stock('DeleteProductEntirely', { productId: stand })
  expect(stockOf(stand)).toBe(0)
  stock('RecoveryProduct', { productId: pot })
  expect(listNames()).toContain('花盆')
})

test('assembling and splitting change the stock of the product and its parts, within the available quantities', () => {
  const pot = addProduct('花盆', {
    [`warehouse_stock_${main}`]: 25,
    is_multi_unit: 1,
    vice_unit1: '箱',
    vice_unit_ratio1: 10,
  })
  const soil = addProduct('营养土', {
    unit: '公斤',
    [`warehouse_stock_${main}`]: 0.9,
    [`warehouse_stock_${shop}`]: 5,
  })
  const help = addProduct('安装', { product_type: 5 })
  const product_data = [
    { product_id: pot, unit: '箱', quantity: 1 },
    { product_id: soil, unit: '公斤', quantity: 0.3 },
    { product_id: help, unit: '个', quantity: 1 },
  ]
  const fields = { product_name: '套装', category_id: category, unit: '套' }
  const productId = stock('SaveProductAssemble', { ...fields, product_data }).id
  const maxQuantities = () =>
    stock('GetAssembleInboundProduct', { productId }).WarehouseList.map((row: Reply) => [
      row.inbound_count_max,
      row.split_count_max,
    ])
  expect(maxQuantities()).toEqual([
    [2, 0],
    [0, 0],
  ])
  const move = (action: string, count: number) =>
    stock(action, { productId, [`warehouse_stock_${main}`]: count })
  expect(() => move('ProductAssembleInbound', 3)).toThrow('默认仓库操作库存数量不能大于2')
  expect(() => move('ProductAssembleInbound', -1)).toThrow('不能小于0')
  const fromNothing = { productId: pot, [`warehouse_stock_${main}`]: 1 }
  expect(() => stock('ProductAssembleInbound', fromNothing)).toThrow('该产品不是组装产品')
  move('ProductAssembleInbound', 2)
  expect([stockOf(productId), stockOf(pot, main), stockOf(soil, main), stockOf(help)]).toEqual([2, 5, 0.3, 0])
  expect(() => move('SplitProduct', 3)).toThrow('不能大于2')
  move('SplitProduct', 1)
  expect([stockOf(productId), stockOf(pot, main), stockOf(soil, main)]).toEqual([1, 15, 0.6])

  const paper = addProduct('卡纸', {
    [`warehouse_stock_${main}`]: 10,
    is_multi_unit: 1,
    vice_unit1: '包',
    vice_unit_ratio1: 3,
  })
  stock('SaveProductAssemble', { productId, product_data: [{ product_id: paper, unit: '包', quantity: 1 }] })
  expect(info(productId).assemble_list[0].stock_count).toBe('3.333333')

  const itself = [{ product_id: productId, unit: '套', quantity: 1 }]
  expect(() => stock('SaveProductAssemble', { productId, product_data: itself })).toThrow('不能包含自身')
})

test('the service calculates the quantities of assembly parts from their units, and ignores those in the request', () => {
  const pot = addProduct('花盆', { [`warehouse_stock_${main}`]: 40 })
  const part = { product_id: pot, unit: '个', quantity: 2, ratio: 0.001, measured: `${pot} 个` }
  const boxed = { product_name: '礼盒', category_id: category, unit: '个', product_data: [part] }
  const productId = stock('SaveProductAssemble', boxed).id
  stock('SaveProduct', { productId, assemble_list: [{ product_id: productId, unit: '个', quantity: 1 }] })
  stock('ProductAssembleInbound', { productId, [`warehouse_stock_${main}`]: 5 })
  expect([stockOf(pot), stockOf(productId)]).toEqual([30, 5])

  // If a box gets larger, existing assembled products keep the old ratio until the quantity of the part changes.
  stock('SaveProduct', { productId: pot, is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 6 })
  const holds = (quantity: number) => ({
    productId,
    product_data: [{ product_id: pot, unit: '箱', quantity }],
  })
  stock('SaveProductAssemble', holds(1))
  stock('SaveProduct', { productId: pot, vice_unit_ratio1: 10, spec: '大号' })
  stock('SaveProductAssemble', { ...holds(1), remark: '春季' })
  expect(stock('GetAssembleInboundProduct', { productId }).assemble_list[0].spec).toBe('大号')
  // Those that were made before contain two pots each.
  const { assemble_list } = stock('GetAssembleInboundProduct', { productId, op_type: 2 })
  expect(assemble_list).toMatchObject([{ unit: '个', quantity: 2 }])
  stock('SplitProduct', { productId, [`warehouse_stock_${main}`]: 5 })
  expect(stockOf(pot)).toBe(40)
  stock('ProductAssembleInbound', { productId, [`warehouse_stock_${main}`]: 1 })
  expect(stockOf(pot)).toBe(34)
  stock('SaveProductAssemble', holds(2))
  stock('ProductAssembleInbound', { productId, [`warehouse_stock_${main}`]: 1 })
  expect(stockOf(pot)).toBe(14)
})

test('categories missing in a saved tree aren’t deleted, and products of deleted ones move to the default category', () => {
  const save = (category_list: object) =>
    ask('CategoryService.SaveMultiCategory', { category_type: 'producttype', category_list })
  save([
    { category_name: '花卉', sort_id: 2 },
    { category_name: '食品', sort_id: '1.5', child_data: [{ category_name: '饮料', sort_id: '' }] },
  ])
  const [food, flowers] = tree()
  const tea = addProduct('绿茶', { category_id: food!.child_data[0].category_id })
  const [other] =
    (save([{ category_name: '后来的' }]), tree().filter((each) => each.category_name === '后来的'))
  expect(tree()).toHaveLength(3)
  save([{ ...food, is_delete: 1, child_data: [{ ...food!.child_data[0], is_delete: 1 }] }, flowers])
  expect(tree().map((each) => each.category_id)).toEqual([flowers!.category_id, other!.category_id])
  expect(info(tea)).toMatchObject({ category_id: String(category), category_name: '默认分类' })
  expect(() => save([{ category_id: category, category_name: '改名' }])).toThrow('不存在')
})

test('users who enter products can add their categories, but not change them', () => {
  const clerk = opened.addUser({ stock_product_list: { add: 1 } })
  const save = (fields: object) =>
    clerk.ask('CategoryService.SaveMultiCategory', { category_type: 'producttype', category_list: [fields] })
  save({ category_id: 0, category_name: '盆栽' })
  const { category_id } = tree().find(({ category_name }) => category_name === '盆栽')!
  expect(() => save({ category_id, category_name: '绿植' })).toThrow('暂无该权限')
  expect(() => save({ category_id, is_delete: 1 })).toThrow('暂无该权限')
})

test('a product in use can’t get a base unit of another size, and the names of its units have to differ', () => {
  const box = { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 }
  const boxes = addProduct('可乐', { unit: '箱', [`warehouse_stock_${main}`]: 20 })
  expect(() => stock('SaveProduct', { productId: boxes, unit: '瓶', ...box })).toThrow(
    '现有库存和单据都按"箱"计数,基本单位不能改为更小的"瓶"',
  )
  const bottles = addProduct('雪碧', { unit: '瓶', ...box })
  stock('SavePurchaseBill', { product_id: bottles, unit: '箱', quantity: 1 })
  expect(() => stock('SaveProduct', { productId: bottles, unit: '箱', is_multi_unit: 0 })).toThrow('1箱=12瓶')
  // The base unit can be renamed. A product that isn't in use can also get one of another size.
  stock('SaveProduct', { productId: boxes, unit: '件' })
  stock('SaveProduct', { productId: addProduct('芬达', { unit: '箱' }), unit: '瓶', ...box })
  expect([info(boxes).unit, stockOf(boxes)]).toEqual(['件', 20])

  // Renaming a unit also renames it in products, where the new name may already be taken.
  stock('SaveProduct', { productId: bottles, vice_unit1: '提' })
  const { id } = stock('GetUnitList').UnitList.find((each: Reply) => each.unit_name === '瓶')
  expect(() => stock('SaveUnit', { unitId: id, unit_name: '提' })).toThrow('[雪碧]的单位"提"重复')
})

test('renaming a unit and merging warehouses update all references', () => {
  const id = addProduct('花盆', { [`warehouse_stock_${main}`]: 3, [`warehouse_stock_${shop}`]: 4 })
  const { UnitList } = stock('GetUnitList')
  const piece = UnitList.find((each: Reply) => each.unit_name === '个')
  expect(() => stock('SaveUnit', { unitId: piece.id, unit_name: '箱' })).toThrow('已存在')
  expect(() => stock('DeleteUnit', { unitId: piece.id })).toThrow('已被使用')
  const set = { product_name: '套装', category_id: category, unit: '套' }
  const product_data = [{ product_id: id, unit: '个', quantity: 2 }]
  const productId = stock('SaveProductAssemble', { ...set, product_data }).id
  stock('SaveUnit', { unitId: piece.id, unit_name: '只' })
  expect([info(id).unit, info(productId).assemble_list[0].unit]).toEqual(['只', '只'])
  stock('SaveProduct', { productId: id, unit: '件' })
  expect(info(productId).assemble_list[0].unit).toBe('件')
  // Older documents still contain the previous names 个 and 只, and so do documents created from them.
  for (const unit of ['个', '只']) {
    const purchaseItem = stock('SavePurchaseBill', { product_id: id, unit, quantity: 1 })
    const { PurchaseBillList } = stock('GetPurchaseBillList')
    expect(PurchaseBillList.find((each: Reply) => each.id === purchaseItem.id).unit).toBe('件')
  }

  expect(() => stock('DeleteWarehouse', { warehouseId: shop })).toThrow('已被使用')
  const merge = { warehouse_id: shop, to_warehouse_id: main }
  for (const warehouseId of [shop, main])
    expect(() => stock('WarehouseMerge', { ...merge, seen: `${warehouseId}:0` })).toThrow('该数据已被修改')
  stock('WarehouseMerge', merge)
  expect([stockOf(id, main), info(id).warehouse_list.length]).toEqual([7, 1])
  expect(() => stock('SaveWarehouse', { warehouseId: shop, warehouse_name: '门店' })).toThrow('已被删除')
})

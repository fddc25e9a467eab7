import { productTypes } from '../../../src/shared/comeTypes'
import { categoryStatuses } from '../../../src/shared/categoryTypes'
import { productStatuses, warehouseStatuses } from '../../../src/shared/stock'
import { type Book, accountBook } from '../../core'
import type { SeedContext } from '../../sampleData'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { employee } from '../../records/masterData/staff'
import { findOrCreateDefaultCategory } from '../../records/goods/productCategories'
import { product, warehouse } from '../../records/goods/products'

const categories = {
  美术用品: { 颜料: ['水彩', '丙烯', '国画'], 画笔: ['水彩笔', '油画笔'], 黏土: [] },
  纸品: { 画纸: [], 打印纸: [], 卡纸: [] },
  文具: { 书写: [], 收纳: [] },
  包装: {},
}

/** Saves the categories and returns a function that gives their ids by name. */
function saveCategories(book: Book): (name: string) => number {
  const ids = new Map<string, number>()
  const add = (tree: object, parent_id: number) =>
    (Array.isArray(tree) ? tree.map((name) => [name, {}]) : Object.entries(tree)).forEach(
      ([category_name, children], index) => {
        const position = { category_type: 'producttype', parent_id, branch_id: book.nextId() }
        const { id } = book.save(category, {
          ...position,
          category_name,
          sort_id: index + 1,
          status: categoryStatuses.shown,
        })
        ids.set(category_name, id)
        add(children, position.branch_id)
      },
    )
  add(categories, 0)
  return (name) => ids.get(name)!
}

/** Builds a valid EAN-13 barcode. */
function barcode(number: number): string {
  const digits = `69012345${String(number).padStart(4, '0')}`
  const sum = [...digits].reduce((total, digit, index) => total + Number(digit) * (index % 2 ? 3 : 1), 0)
  return digits + ((10 - (sum % 10)) % 10)
}

/** Name, spec, category, unit, sale price, purchase price, stock in the main warehouse and in the shop. */
type Row = [string, string, string, string, number, number, number, number, object?]
const goods: Row[] = [
  [
    '水彩颜料',
    '24色 12ml',
    '水彩',
    '盒',
    68,
    41,
    36,
    12,
    { stock_min: 10, stock_max: 80, open_stock_forewarn: 1 },
  ],
  ['水彩颜料', '36色 12ml', '水彩', '盒', 98, 60, 18, 6],
  ['丙烯颜料', '白 100ml', '丙烯', '瓶', 15.8, 8.6, 60, 20],
  ['丙烯颜料', '黑 100ml', '丙烯', '瓶', 15.8, 8.6, 48, 16],
  ['国画颜料', '18色', '国画', '盒', 42, 25.5, 15, 4],
  ['水彩画笔', '圆头 6支', '水彩笔', '套', 36, 19, 40, 15],
  ['油画笔', '扇形 8号', '油画笔', '个', 12.5, 6.2, 70, 24],
  ['超轻黏土', '散装', '黏土', '公斤', 38.5, 22, 25.6, 3.25],
  [
    'A4复印纸',
    '70g 500张',
    '打印纸',
    '包',
    22,
    15.5,
    420,
    35,
    {
      is_multi_unit: 1,
      vice_unit1: '箱',
      vice_unit_ratio1: 5,
      vice_unit_sale_price1: 105,
      vice_unit_purchase_price1: 76,
      vice_unit2: '托',
      vice_unit_ratio2: 200,
      vice_unit_sale_price2: 4100,
      vice_unit_purchase_price2: 2980,
    },
  ],
  ['水彩纸', '300g 8开 20张', '画纸', '包', 45, 27, 52, 10],
  ['素描纸', '160g 4开 20张', '画纸', '包', 26, 14.5, 66, 18],
  ['彩色卡纸', '10色 A4', '卡纸', '包', 9.9, 4.8, 130, 40],
  [
    '素描铅笔',
    '12支 2H-8B',
    '书写',
    '盒',
    28,
    16,
    4,
    2,
    { stock_min: 20, stock_max: 100, open_stock_forewarn: 1 },
  ],
  [
    '中性笔',
    '0.5mm 黑',
    '书写',
    '个',
    2.5,
    1.1,
    600,
    120,
    {
      is_multi_unit: 1,
      vice_unit1: '盒',
      vice_unit_ratio1: 12,
      vice_unit_is_default1: 1,
      vice_unit_sale_price1: 27,
    },
  ],
  ['文件收纳盒', 'A4 三层', '收纳', '个', 39, 21, 22, 8],
  ['美工刀', '18mm', '书写', '个', 8.8, 3.9, 90, 25],
  ['瓦楞纸箱', '5号', '包装', '个', 2.2, 1.05, 800, 0],
  ['礼品袋', '中号', '包装', '个', 3.5, 1.4, 260, 90],
  ['拉菲草', '50g', '包装', '袋', 4.5, 1.8, 75, 30],
  [
    '荧光卡纸',
    '8色 A4',
    '卡纸',
    '包',
    12,
    6.5,
    9,
    0,
    { status: productStatuses.withdrawn, remark: '换了供应商,余货退回' },
  ],
  ['旧款颜料盒', '12格', '颜料', '个', 16, 9, 0, 0, { is_recycle_bin: 1 }],
]

/** Name, price, and the fees for the employee. */
const services: [string, number, number][] = [
  ['活动现场布置', 680, 60],
  ['货架上门安装', 120, 20],
  ['美术课堂体验', 98, 15],
]

/** Adds demo data: goods in two warehouses, services, and an assembled product. */
export function seedDemo({ administrator, daysAgo, bookOn }: SeedContext): void {
  const book = bookOn(daysAgo(140))
  const shownFields = ['sale_tax_rate', 'purchase_tax_rate', 'technical_installation_fee']
  administrator.company.patch(
    accountBook,
    book.id,
    Object.fromEntries(shownFields.map((field) => [`is_product_${field}_show`, 1])),
  )
  const { id: main } = book.first(warehouse)!
  book.save(warehouse, { warehouse_name: '城东仓库' }, main)
  const { id: shop } = book.save(warehouse, { warehouse_name: '门店', sort_id: 2 })
  book.save(warehouse, { warehouse_name: '旧仓库', sort_id: 9, status: warehouseStatuses.stopped })

  const categoryId = saveCategories(book)
  const supplier = (category: string) => {
    const customer_name = category === '包装' ? '嘉禾包装' : /纸/.test(category) ? '恒信纸业' : '彩虹颜料'
    return book.first(counterparty, { customer_name })!.id
  }
  const products = goods.map(
    (
      [product_name, spec, category, unit, sale_price, purchase_price, stored, displayed, serverOnly],
      index,
    ) =>
      book.create(
        product,
        {
          product_name,
          spec,
          category_id: categoryId(category),
          unit,
          sale_price,
          purchase_price,
          cost_price: purchase_price,
          sale_tax_rate: 13,
          purchase_tax_rate: 13,
          bar_code: barcode(index + 1),
          product_code: `QH${String(index + 1).padStart(3, '0')}`,
          sort_id: index + 1,
          payee_id: supplier(category),
          opening: [
            { warehouse_id: main, count: stored },
            { warehouse_id: shop, count: displayed },
          ].filter(({ count }) => count),
        },
        { serverOnly },
      ),
  )

  const { id: technical_erector_id } = book.first(employee, { real_name: '韩冬' })!
  for (const [product_name, sale_price, technical_installation_fee] of services)
    book.save(product, {
      product_name,
      product_type: productTypes.service,
      category_id: findOrCreateDefaultCategory(book, 'servicetype').id,
      unit: '次',
      sale_price,
      technical_installation_fee,
      technical_erector_id,
    })

  const part = (product_name: string, spec: string, quantity = 1) => {
    const { id, unit } = products.find(
      (record) => record.product_name === product_name && record.spec === spec,
    )!
    return { product_id: id, product_name, spec, unit, quantity }
  }
  book.save(product, {
    product_name: '开学美术礼盒',
    product_type: productTypes.assembled,
    spec: '小学低年级',
    category_id: categoryId('美术用品'),
    unit: '套',
    sale_price: 158,
    purchase_price: 98,
    bar_code: barcode(100),
    opening: [{ warehouse_id: shop, count: 3 }],
    assemble_list: [
      part('水彩颜料', '24色 12ml'),
      part('水彩画笔', '圆头 6支'),
      part('水彩纸', '300g 8开 20张'),
      part('礼品袋', '中号'),
    ],
  })
}

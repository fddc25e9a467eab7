import { productTypes } from '../../../src/shared/comeTypes'
import { isPicture } from '../../../src/shared/attachments'
import { type Actions, type Context, actionWithRight, addOrEditRight } from '../../actions'
import {
  type Book,
  type RequestFields,
  allowedActions,
  toSearchText,
  parseList,
  logOperation,
  refuse,
  parsePage,
  toSearchTerm,
} from '../../core'
import { defaultCategory } from '../../records/goods/categoryTree'
import { usualOrder } from '../../records/goods/productLists'
import { type Product, product, unit } from '../../records/goods/products'
import { asTexts, components, masked, statusText } from '../../records/goods/shown'
import { decimals } from '../../records/goods/units'
import { valued } from '../../records/goods/worth'
import { lastDayText, memberPackage, packageUse, usable } from '../../records/members/packages'

// Packages: the catalogue, what members still hold of them, and their use at the counter. In the catalogue a package is a
// product like others, with the uses that it is good for.

const packageIn = (book: Book, id: string | undefined): Product => {
  const found = book.get(product, id)
  return found.product_type === productTypes.package && !found.is_recycle_bin
    ? found
    : refuse('该套餐不存在或已被删除')
}

/** Its form asks neither where it is filed nor what it is counted in. */
function filed(book: Book) {
  const card = { unit_name: '张' }
  const { unit_name } =
    book.unrestricted.first(unit, card) ?? book.unrestricted.save(unit, { ...card, allow_decimal: 0 })
  const { id: category_id } = defaultCategory(book.unrestricted, 'producttype')
  return { category_id, unit: unit_name, product_type: productTypes.package }
}

const daysText = (days: number) => (days ? `${days}天` : '永久有效')

/** What can still be used of the packages that a member holds, item by item; first what ends first. */
function usesLeft({ payee_id, keyword = '', ...page }: RequestFields, context: Context) {
  const { book, today } = context
  const held = book.all(memberPackage, { where: usable(payee_id, today), order: 'last_day' })
  const left = new Map(
    book.unrestricted
      .query<{ party: number; quantity: number }>(
        `select party, units(total(quantity)) as quantity from effects
         where book = @book and ledger = 'packageUses' and item in (select value from json_each(@ids)) group by party`,
        { ids: JSON.stringify(held.map(({ id }) => id)) },
      )
      .map(({ party, quantity }) => [party, quantity]),
  )
  const words = toSearchTerm(keyword)
  const all = held
    .flatMap((each) => each.product_list.map((line) => ({ ...line, held: each })))
    .filter(({ id }) => left.get(id))
    .filter((line) => toSearchText([line.product_name, line.held.product_name]).includes(words))
  const { size, offset } = parsePage(page)
  const allows = decimals(book)
  return {
    rows: all.slice(offset, offset + size).map(({ held, ...line }) => {
      const { purchase_price, attach_list } = masked(
        valued(book, book.unrestricted.get(product, line.product_id, true)),
        context,
      )
      return {
        id: held.id,
        product_id: held.product_id,
        package_name: held.product_name,
        sub_product_id: line.id,
        product_name: line.product_name,
        spec: line.spec,
        unit: line.unit,
        remain_quantity: left.get(line.id)!,
        expired_time: lastDayText(held),
        purchase_price,
        product_img: attach_list.find(isPicture)?.file_path ?? '',
        allow_decimal: allows(line.unit),
        is_multi_unit: 0,
      }
    }),
    count: all.length,
  }
}

const serving = ['billing_cashier.show', 'member_list.view'] as const

export const MemberService = {
  GetPackageProductList: actionWithRight('package_list.show', ({ keyword, ...page }, context) => {
    const { rows, count } = context.book.list(product, {
      where: { product_type: productTypes.package, is_recycle_bin: 0 },
      keyword,
      order: usualOrder(context),
      page,
    })
    return {
      PackageProductList: rows.map(({ id, product_name, status, sale_price, valid_days, assemble_list }) => ({
        id,
        product_name,
        sale_price,
        status_cn: statusText(status),
        project_count: assemble_list.length,
        valid_days_cn: daysText(valid_days),
      })),
      RecordCount: count,
    }
  }),

  GetPackageProductInfo: actionWithRight('package_list.view', ({ productId }, context) => {
    const { book, hasRight } = context
    const found = packageIn(book, productId)
    const { id, revision, product_name, valid_days, remark, add_time, attach_list } = found
    return {
      PackageProductInfo: {
        id,
        revision,
        product_name,
        ...asTexts({ sale_price: found.sale_price }),
        valid_days,
        remark,
        add_time,
        attach_list,
        product_list: components(found, context),
        action_list: allowedActions(book, product, found, hasRight, 'package_list'),
      },
    }
  }),

  SavePackageProduct: actionWithRight(addOrEditRight('package_list', 'productId'), (fields, { book }) => {
    const { productId, product_data, product_name, valid_days, remark, sale_price } = fields
    const old = Number(productId) > 0 ? packageIn(book, productId) : undefined
    const assemble_list = product_data === undefined ? undefined : parseList(product_data, 'product_data')
    if (!(old && !assemble_list) && !assemble_list?.length) refuse('请添加套餐项')
    for (const { product_name, quantity } of assemble_list ?? [])
      if (!(Number(quantity) > 0)) refuse(`[${String(product_name)}]次数必须大于0`)
    if (Number(sale_price) < 0) refuse('套餐金额不能小于0')
    if (Number(valid_days) < 0) refuse('有效期不能小于0天')
    const { id } = book.save(
      product,
      {
        product_name,
        sale_price,
        valid_days,
        remark,
        attach_list: product.shape.attach_list.fromRequest!(fields) as Product['attach_list'] | undefined,
        assemble_list,
        ...(!old && filed(book)),
      },
      old?.id,
    )
    return { id }
  }),

  /** Into the recycle bin of products, from where it can be fetched again. Members keep what they hold. */
  DeletePackageProduct: actionWithRight('package_list.delete', ({ productId }, { book }) => {
    const { id, product_name } = packageIn(book, productId)
    book.patchAsUser(product, id, { is_recycle_bin: 1 })
    logOperation(book, '删除套餐', product_name)
  }),

  /** What a member holds: its packages (1), or what they are good for (2). */
  SelectPackageProduct: actionWithRight([...serving], (fields, context) => {
    const { book, today } = context
    const { payee_id, list_type, ...page } = fields
    if (list_type === '2') {
      const { rows, count } = usesLeft(fields, context)
      return { ProductList: rows, RecordCount: count }
    }
    const where = usable(payee_id, today)
    const { rows, count } = book.list(memberPackage, { where, order: 'last_day', page })
    return {
      ProductList: rows.map((held) => {
        const { id, product_id, product_name, sale_price, remain_quantity } = held
        const expired_time = lastDayText(held)
        return { id, product_id, product_name, sale_price, remain_quantity, expired_time }
      }),
      RecordCount: count,
    }
  }),

  PackageConsume: actionWithRight('billing_cashier.add', ({ product_data, ...fields }, { book }) => {
    const product_list = parseList(product_data, 'product_data').map((line) => ({
      package_id: line.id,
      line_id: line.sub_product_id,
      quantity: line.consume_quantity,
    }))
    return { id: book.save(packageUse, { ...fields, product_list }).id }
  }),

  GetPackageConsumeList: actionWithRight(['package_list.show', 'consume_list.show'], (fields, { book }) => {
    const query = {
      where: {
        payee_id: fields.payee_id,
        date: { from: fields.start_time, to: fields.end_time },
        add_time: { from: fields.start_time1, to: fields.end_time1 },
      },
      keyword: fields.keyword,
    }
    const { rows, count, uses } = book.list(packageUse, {
      ...query,
      order: '-date',
      page: fields,
      sum: ['uses'],
    })
    return {
      ConsumeList: rows.map(({ id, payee_name, project_name, date, remark, add_time }) => ({
        id,
        payee_name,
        project_name,
        date,
        remark,
        add_time,
      })),
      RecordCount: count,
      package_count: uses,
    }
  }),

  GetPackageConsumeInfo: actionWithRight(
    ['package_list.view', 'consume_list.view', ...serving],
    ({ consume_id }, { book }) => {
      const { id, payee_id, payee_name, date, project_name, remark, add_time, product_list } = book.get(
        packageUse,
        consume_id,
      )
      return {
        ConsumeInfo: { id, payee_id, payee_name, date, project_name, remark, add_time },
        ProductList: product_list.map(({ product_name, spec, unit, quantity }) => ({
          product_name,
          spec,
          unit,
          quantity,
        })),
      }
    },
  ),
} satisfies Actions

import { productTypes } from '../../../src/shared/comeTypes'
import { isPicture } from '../../../src/shared/attachments'
import { packageListTypes } from '../../../src/shared/memberFlows'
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
  matchesKeyword,
} from '../../core'
import { findOrCreateDefaultCategory } from '../../records/goods/productCategories'
import { productListOrder } from '../../records/goods/productLists'
import { type Product, product, unit, getProduct } from '../../records/goods/products'
import {
  numbersToTexts,
  toAssemblyPartRows,
  hidePrices,
  productStatusText,
  withPurchasePrice,
} from '../../records/goods/productReply'
import { unitDecimalsLookup } from '../../records/goods/unitDecimals'
import {
  type MemberPackage,
  lastDayText,
  memberPackage,
  packageUse,
  usablePackageFilter,
} from '../../records/members/packages'

// Service actions for packages: the packages on sale, those of a member, and their use. A package on sale is a product whose
// assembly parts are the products and services that it includes, with the number of uses.

/** Returns a package on sale. Refuses other products, and packages in the recycle bin. */
const getPackageProduct = (book: Book, id: string | undefined): Product => {
  const record = book.get(product, id)
  return record.product_type === productTypes.package && !record.is_recycle_bin
    ? record
    : refuse('该套餐不存在或已被删除')
}

/** Returns the category, the unit and the type of a new package. The form has no fields for them. */
function defaultPackageFields(book: Book) {
  const defaultUnit = { unit_name: '张' }
  const { unit_name } =
    book.withHiddenRecords.first(unit, defaultUnit) ??
    book.withHiddenRecords.save(unit, { ...defaultUnit, allow_decimal: 0 })
  const { id: category_id } = findOrCreateDefaultCategory(book.withHiddenRecords, 'producttype')
  return { category_id, unit: unit_name, product_type: productTypes.package }
}

const daysText = (days: number) => (days ? `${days}天` : '永久有效')

/** Returns the remaining uses of each line of these packages, by the id of the line. */
function remainingUsesByLineId(book: Book, packages: MemberPackage[]): Map<number, number> {
  const balances = book.withHiddenRecords.query<{ line_id: number; uses: number }>(
    `select party as line_id, units(total(quantity)) as uses from effects
     where book = @book and ledger = 'packageUses' and item in (select value from json_each(@ids)) group by party`,
    { ids: JSON.stringify(packages.map(({ id }) => id)) },
  )
  return new Map(balances.map(({ line_id, uses }) => [line_id, uses]))
}

/** Lists the lines with remaining uses in a member's packages. Those that expire first come first. */
function listRemainingUses({ payee_id, keyword, ...page }: RequestFields, context: Context) {
  const { book, today } = context
  const packages = book.all(memberPackage, { where: usablePackageFilter(payee_id, today), order: 'last_day' })
  const remainingUses = remainingUsesByLineId(book, packages)
  const lines = packages
    .flatMap((ownedPackage) => ownedPackage.product_list.map((line) => ({ ...line, ownedPackage })))
    .filter(({ id }) => remainingUses.get(id))
    .filter((line) =>
      matchesKeyword(toSearchText([line.product_name, line.ownedPackage.product_name]), keyword),
    )
  const { size, offset } = parsePage(page)
  const decimalsOf = unitDecimalsLookup(book)
  return {
    rows: lines.slice(offset, offset + size).map(({ ownedPackage, ...line }) => {
      const lineProduct = getProduct(book, line.product_id)
      const { purchase_price, attach_list } = hidePrices(withPurchasePrice(book, lineProduct), context)
      return {
        id: ownedPackage.id,
        product_id: ownedPackage.product_id,
        package_name: ownedPackage.product_name,
        sub_product_id: line.id,
        product_name: line.product_name,
        spec: line.spec,
        unit: line.unit,
        remain_quantity: remainingUses.get(line.id)!,
        expired_time: lastDayText(ownedPackage),
        purchase_price,
        product_img: attach_list.find(isPicture)?.file_path ?? '',
        allow_decimal: decimalsOf(line.unit),
        is_multi_unit: 0,
      }
    }),
    count: lines.length,
  }
}

/** Rights of users who serve members. */
const memberServiceRights = ['billing_cashier.show', 'member_list.view'] as const

export const MemberService = {
  GetPackageProductList: actionWithRight('package_list.show', ({ keyword, ...page }, context) => {
    const { rows, count } = context.book.list(product, {
      where: { product_type: productTypes.package, is_recycle_bin: 0 },
      keyword,
      order: productListOrder(context),
      page,
    })
    return {
      PackageProductList: rows.map(({ id, product_name, status, sale_price, valid_days, assemble_list }) => ({
        id,
        product_name,
        sale_price,
        status_cn: productStatusText(status),
        project_count: assemble_list.length,
        valid_days_cn: daysText(valid_days),
      })),
      RecordCount: count,
    }
  }),

  GetPackageProductInfo: actionWithRight('package_list.view', ({ productId }, context) => {
    const { book, hasRight } = context
    const packageProduct = getPackageProduct(book, productId)
    const { id, revision, product_name, valid_days, remark, add_time, attach_list } = packageProduct
    return {
      PackageProductInfo: {
        id,
        revision,
        product_name,
        ...numbersToTexts({ sale_price: packageProduct.sale_price }),
        valid_days,
        remark,
        add_time,
        attach_list,
        product_list: toAssemblyPartRows(packageProduct, context),
        action_list: allowedActions(book, product, packageProduct, hasRight, 'package_list'),
      },
    }
  }),

  SavePackageProduct: actionWithRight(addOrEditRight('package_list', 'productId'), (fields, { book }) => {
    const { productId, product_data, product_name, valid_days, remark, sale_price } = fields
    const old = Number(productId) > 0 ? getPackageProduct(book, productId) : undefined
    const contents = product_data === undefined ? undefined : parseList(product_data, 'product_data')
    const keepsContents = old && !contents
    if (!keepsContents && !contents?.length) refuse('请添加套餐项')
    for (const { product_name, quantity } of contents ?? [])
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
        attach_list: product.shape.attach_list.fromRequest!(fields),
        assemble_list: contents,
        ...(!old && defaultPackageFields(book)),
      },
      old?.id,
    )
    return { id }
  }),

  /** Moves the package into the recycle bin of products. Members keep the packages that they have bought. */
  DeletePackageProduct: actionWithRight('package_list.delete', ({ productId }, { book }) => {
    const { id, product_name } = getPackageProduct(book, productId)
    book.patchAsUser(product, id, { is_recycle_bin: 1 })
    logOperation(book, '删除套餐', product_name)
  }),

  /** Lists a member's usable packages, or their lines with remaining uses (`list_type`). */
  SelectPackageProduct: actionWithRight([...memberServiceRights], (fields, context) => {
    const { book, today } = context
    const { payee_id, list_type, ...page } = fields
    if (list_type === String(packageListTypes.lines)) {
      const { rows, count } = listRemainingUses(fields, context)
      return { ProductList: rows, RecordCount: count }
    }
    const where = usablePackageFilter(payee_id, today)
    const { rows, count } = book.list(memberPackage, { where, order: 'last_day', page })
    return {
      ProductList: rows.map((owned) => {
        const { id, product_id, product_name, sale_price, remain_quantity } = owned
        const expired_time = lastDayText(owned)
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
    ['package_list.view', 'consume_list.view', ...memberServiceRights],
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

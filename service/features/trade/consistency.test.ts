import { expect, test } from 'vitest'
import {
  Book,
  auditSetting,
  balance,
  balancesBy,
  company,
  continueCostUpdates,
  round,
  dryRun,
} from '../../core'
import { closeToSum, seededRandom, sumBy, runRandomSteps } from '../../core/consistency.testing'
import type { Reply } from '../../testing'
import { account } from '../../records/masterData/accounts'
import { counterparty } from '../../records/masterData/counterparties'
import { product, warehouse } from '../../records/goods/products'
import { soldCost } from '../../records/deals/lineCosts'
import { purchaseBill } from '../../records/deals/purchaseBills'
import { department, employee } from '../../records/masterData/staff'
import { pettyCash } from '../../records/money/loans'
import { openShop } from './shop.testing'
import { type TradeSide, parseDocumentType, tradeSides } from '../../records/deals/tradeSides'

// Runs random actions on sales and purchases in random order; many are refused. After each, the documents have to match
// the ledgers.

const sides = Object.values(tradeSides)
/** Converts a kind for action names, such as SaveSales or DeleteIncome. */
const capitalize = (name: string) => name[0]!.toUpperCase() + name.slice(1)
const advancesOf = {
  sales: ['SavePreReceivable', 'pre_receive'],
  purchase: ['SavePrePayable', 'pre_pay'],
} as const
const stepCodes = { sales: { 1: 1, 2: 2 }, purchase: { 1: 3, 2: 4 } }

/** Opens a shop with all types of product and two counterparties. Documents of one department need approval. */
function openTrade(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const shop = openShop({
    inventory_in_out: seed % 2 ? 1 : 2,
    sales_minus: seed % 3 ? 1 : 2,
    sales_order_cost_type: seed < 3 ? 1 : 2,
  })
  const { ask, stock, book, db, typed, pot } = shop
  const createProduct = (product_name: string, more: object) =>
    book.save(product, { product_name, unit: '个', category_id: typed('producttype'), ...more }).id
  book.patch(product, pot, { sales_commission_rate: 10, technical_installation_fee: 2 })
  const soil = createProduct('花土', { is_multi_unit: 1, vice_unit1: '箱', vice_unit_ratio1: 12 })
  const pump = createProduct('水泵', { is_serial_number: 1 })
  const care = createProduct('上门养护', { product_type: 5 })
  const goods = [pot, soil, pump, care]
  const purchaseListIds = goods.map((product_id) => book.save(purchaseBill, { product_id, quantity: 7 }).id)
  const warehouses = [shop.warehouse_id, book.save(warehouse, { warehouse_name: '门店' }).id]
  const parties = [shop.payee_id, book.save(counterparty, { customer_name: '恒信' }).id]
  const accounts = [shop.paytype_id, book.save(account, { paytype_name: '微信' }).id]
  const employee_id = book.save(employee, { real_name: '周禾' }).id
  const approvedDepartment = book.save(department, { department_name: '市场部' }).id
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  const dept_audit_user_list = [{ item_id: approvedDepartment, user_list }]
  for (const { kind } of sides)
    book.save(auditSetting, {
      workflow_type: kind.approvalCode,
      audit_mode: 2,
      audit_type: 1,
      dept_audit_user_list,
    })

  /** Stored documents, and functions that undo what happened after they were closed. */
  const ids = { sales: [] as number[], purchase: [] as number[] }
  const undos: (() => unknown)[] = []
  const advanceTotals = { sales: 0, purchase: 0 }
  let serials = 0

  const infoOf = ({ name, idField }: TradeSide, id: number): Reply =>
    stock(`Get${capitalize(name)}Info`, { [idField]: id })[`${name}Info`]
  const save = ({ name }: TradeSide, fields: object) => {
    const { id } = stock(`Save${capitalize(name)}`, fields)
    if (!ids[name].includes(id)) ids[name].push(id)
  }
  const money = (most: unknown) => upTo(Math.max(0, Math.round(Number(most) * 100)) + 1) / 100
  const line = ({ name, priceField }: TradeSide) => {
    const product_id = one(goods)
    return {
      id: 0,
      product_id,
      unit: product_id === soil ? one(['个', '箱']) : '个',
      quantity: 1 + upTo(5),
      [priceField]: money(30),
      tax_rate: one([0, 13]),
      bill_id: name === 'purchase' && upTo(3) === 0 ? one(purchaseListIds) : 0,
    }
  }
  const head = () => ({
    warehouse_id: one(warehouses),
    payee_id: one(parties),
    employee_id,
    department_id: one([0, 0, 0, 0, approvedDepartment]),
    date: `2026-03-0${1 + upTo(9)}`,
    carriage: one([0, 5]),
    discount_amount: one([0, 3]),
  })
  const paid = (side: TradeSide) => ({
    category_id: typed(side.name === 'sales' ? 'incometype' : 'expendituretype'),
    paytype_id: one(accounts),
    date: '2026-03-10',
  })

  function createDocument(side: TradeSide) {
    const product_data = Array.from({ length: 1 + upTo(3) }, () => line(side))
    save(side, { ...head(), op_type: one([1, 1, 1, 2]), order_status: one(['', '', '', 0]), product_data })
  }
  function edit(side: TradeSide, id: number) {
    const lines = infoOf(side, id).product_list.map((old: Reply) => ({ ...old, quantity: 1 + upTo(6) }))
    save(side, { [side.idField]: id, ...head(), product_data: [...lines.slice(upTo(2)), line(side)] })
  }
  function createReturn(side: TradeSide, id: number) {
    const lines = infoOf(side, id).product_list.filter(() => upTo(3))
    const product_data = lines.map(
      ({ id: refund_product_id, product_id, unit, quantity, ...sold }: Reply) => ({
        id: 0,
        product_id,
        unit,
        refund_product_id,
        quantity: 1 + upTo(quantity),
        [side.priceField]: sold[side.priceField],
      }),
    )
    const further = upTo(3) ? [] : [line(side)]
    save(side, { ...head(), op_type: 2, relation_id: id, product_data: [...product_data, ...further] })
  }
  function close(side: TradeSide, id: number) {
    const { total_amount } = infoOf(side, id)
    const amount = one([0, Number(total_amount), money(total_amount)])
    const part = money(amount)
    const paytype_list = [part, round(amount - part)].map((money, place) => ({
      paytype_id: accounts[place],
      money,
      charge_amount: money > 1 ? 0.5 : 0,
    }))
    stock(`${capitalize(side.name)}Payment`, {
      [side.idField]: id,
      ...paid(side),
      amount,
      paytype_list: upTo(2) ? paytype_list : [],
      is_pre_amount_offset: upTo(2),
      is_petty_cash_offset: upTo(2),
    })
  }
  function moveGoods(side: TradeSide, id: number) {
    const { name } = side
    const { op_type, product_list } = infoOf(side, id)
    const known: Reply[] = stock('GetProductSNList', {
      product_id: pump,
      pageSize: 99,
      pageIndex: 1,
    }).ProductSNList
    const comes = (name === 'purchase') === (op_type === 1)
    const serialOf = () => (comes && upTo(4) ? `P${++serials}` : one(known)?.serial_number)
    const named = product_list.filter(({ product_id }: Reply) => product_id === pump)
    const fields = named.map((line: Reply) => [`stock_inout_sn_${line.id}_${pump}`, serialOf()])
    stock('StockInOut', {
      op_type: stepCodes[name][parseDocumentType({ op_type })],
      data_id: id,
      ...Object.fromEntries(fields),
    })
  }
  function remove({ name, idField }: TradeSide, id: number) {
    stock(`Delete${capitalize(name)}`, { [idField]: id })
    ids[name].splice(ids[name].indexOf(id), 1)
  }
  /** Books a payment for the debt of a closed document. */
  function settleDebt(side: TradeSide, id: number) {
    const [debt] = infoOf(side, id)[side.replyLists.debts]
    if (!debt) return
    const { kind, idField, dateField } = side.bills
    const bill = ask(`FinanceService.Save${capitalize(kind.name)}`, {
      ...paid(side),
      money: one([debt.amount_balance, money(debt.amount_balance), Number(debt.amount_balance) + 7]),
      payee_id: debt.payee_id,
      relation_id: debt.id,
      relation_type: 1,
      [dateField]: '2026-03-12',
    })
    undos.push(() => ask(`FinanceService.Delete${capitalize(kind.name)}`, { [idField]: bill.id }))
  }
  /** Tries to settle the debt with a bill of the same document. The bill has paid for the document already. */
  function payTwice(side: TradeSide, id: number) {
    const document = infoOf(side, id)
    const [[bill], [debt]] = [document[side.replyLists.bills], document[side.replyLists.debts]]
    if (!bill || !debt) return
    const action = side.name === 'sales' ? 'ReceiveDebtByIncome' : 'PayDebtByExpenditure'
    ask(`FinanceService.${action}`, {
      [`${side.bills.kind.name}_id`]: bill.id,
      cancellation_ids: debt.id,
      cancellation_amount: 1,
    })
  }
  function writeOff(side: TradeSide, id: number) {
    const [debt] = infoOf(side, id)[side.replyLists.debts]
    if (!debt) return
    const amount = money(debt.amount_balance)
    const bad = ask('FinanceService.SaveAccountBad', {
      bad_type: side.debts.bad_type,
      payee_id: debt.payee_id,
      amount,
      date: '2026-03-12',
      cancellation_ids: debt.id,
      cancellation_amount: amount,
    })
    undos.push(() => ask('FinanceService.DeleteAccountBad', { badId: bad.id }))
  }
  /** Cancels the offset of a return's credit against the counterparty's debts. */
  function cancelOffset(side: TradeSide, id: number) {
    const [debt] = infoOf(side, id)[side.replyLists.debts]
    if (debt)
      ask('FinanceService.MinusHGRevoke', { cancellation_type: side.debts.bad_type, data_id: debt.id })
  }
  function payInAdvance(side: TradeSide) {
    const [action, add_type] = advancesOf[side.name]
    const amount = 1 + money(60)
    ask(`FinanceService.${action}`, { ...paid(side), payee_id: one(parties), add_type, amount })
    advanceTotals[side.name] = round(advanceTotals[side.name] + amount)
  }
  const payOutPettyCash = () =>
    book.save(pettyCash, {
      category_id: 3,
      employee_id,
      money: 1 + money(40),
      date: '2026-03-02',
      paytype_id: one(accounts),
    })
  const changeSettings = () =>
    new Book(db, 0, book.actor).patch(company, shop.company.id, {
      inventory_in_out: one([1, 2]),
      sales_inventory_mode: one([1, 1, 2]),
      purchase_inventory_mode: one([1, 1, 2]),
      receivable_payable_balance_minus: one([0, 1]),
    })
  /** Merges a warehouse into the other one, and changes how many pieces a box contains. */
  function reorganize() {
    const [to_warehouse_id, warehouse_id] = warehouses
    stock('WarehouseMerge', { warehouse_id, to_warehouse_id })
    warehouses[1] = book.save(warehouse, { warehouse_name: `门店${warehouse_id}` }).id
    book.save(product, { vice_unit_ratio1: one([12, 24]) }, soil)
  }
  const decide = ({ name, idField }: TradeSide, id: number) =>
    stock(`Audit${capitalize(name)}`, { [idField]: id, auditType: one([1, 1, 2]) })
  const revoke = ({ name, idField }: TradeSide, id: number) =>
    stock(`Revoke${capitalize(name)}`, { [idField]: id })
  const remark = ({ name }: TradeSide, id: number) =>
    stock('SaveRemark', { data_id: id, data_type: name === 'sales' ? 1 : 2, date: `2026-03-1${upTo(5)}` })
  const undo = () => undos.length && one(undos)()

  const frequentSteps = [
    createDocument,
    createReturn,
    createReturn,
    close,
    close,
    close,
    moveGoods,
    moveGoods,
    settleDebt,
  ]
  const rareSteps = [
    reorganize,
    payTwice,
    edit,
    decide,
    revoke,
    remove,
    writeOff,
    cancelOffset,
    undo,
    remark,
    payInAdvance,
    payOutPettyCash,
    changeSettings,
  ]
  function step() {
    const side = one(sides)
    const id = one(ids[side.name]) ?? 0
    ;(ids[side.name].length < 4 ? createDocument : one(upTo(3) ? frequentSteps : rareSteps))(side, id)
  }

  /** Balance of all accounts, before handling charges. */
  const inAccounts = () => balance(book, 'account').amount + balance(book, 'account').charge
  const start = inAccounts()

  /** Compares the documents with the ledgers. */
  function check() {
    const expectedReserved = new Map(goods.map((id) => [id, 0]))
    const expectedStock = new Map([[pot, 40], [soil, 0], [pump, 0], [care, 0]]) // prettier-ignore
    const toBuy = new Map(purchaseListIds.map((id) => [id, 7]))
    let expectedMoney = 0
    for (const side of sides) {
      const { name, replyLists, debts, advances } = side
      const direction = name === 'sales' ? 1 : -1
      const all = ids[name].map((id) => infoOf(side, id))
      const way = ({ op_type }: Reply) => (op_type === 1 ? 1 : -1)
      for (const document of all) {
        const { order_no, total_amount, amount, amount_balance, written_off, set_off } = document
        const settled = Number(amount) + Math.abs(Number(written_off)) + Number(set_off)
        expect(settled + Number(amount_balance), order_no).toEqual(closeToSum(Number(total_amount)))
        const through = [...document[replyLists.bills], ...document[replyLists.advances]] as Reply[]
        expect(way(document) * Number(amount), `${order_no}: paid`).toEqual(
          closeToSum(sumBy(through, (row) => row.amount)),
        )
        for (const line of document.product_list) {
          const back = all
            .filter(({ relation_id, audit_status }) => relation_id === document.id && audit_status !== 2)
            .flatMap(({ product_list }) => product_list)
            .filter(({ refund_product_id }) => refund_product_id === line.id)
          expect(line.refund_quantity, order_no).toEqual(closeToSum(sumBy(back, ({ quantity }) => quantity)))
          expect(line.refund_quantity, order_no).toBeLessThanOrEqual(line.quantity)
          if (line.bill_id && document.audit_status !== 2)
            toBuy.set(line.bill_id, toBuy.get(line.bill_id)! - line.quantity * line.ratio)
          const waitsToBeShipped =
            direction === way(document) &&
            document.order_status === 2 &&
            document.audit_status === 3 &&
            document.stock_mode !== 3
          if (waitsToBeShipped)
            expectedReserved.set(
              line.product_id,
              expectedReserved.get(line.product_id)! + line.balance * line.ratio,
            )
          const moved = line.product_id === care ? 0 : (line.quantity - line.balance) * line.ratio
          expectedStock.set(
            line.product_id,
            expectedStock.get(line.product_id)! - direction * way(document) * moved,
          )
        }
      }
      const closed = all.filter(({ order_status, audit_status }) => order_status === 2 && audit_status === 3)
      const received = sumBy(all, (each) => sumBy(each[replyLists.bills] as Reply[], ({ amount }) => amount))
      const used = sumBy(all, (each) => sumBy(each[replyLists.advances] as Reply[], ({ amount }) => amount))
      expect(
        sumBy(closed, (each) => way(each) * each.amount),
        `${name}: settled`,
      ).toEqual(closeToSum(received + used))
      for (const party of parties) {
        const own = closed.filter(({ payee_id }) => payee_id === party)
        expect(balance(book, debts.ledger, { party }).amount, `${name}: owed`).toEqual(
          closeToSum(sumBy(own, (each) => way(each) * each.amount_balance)),
        )
      }
      const held = sumBy(parties, (party) => balance(book, advances.ledger, { party }).amount)
      expect(held, `${name}: advances`).toEqual(closeToSum(advanceTotals[name] - used))
      expectedMoney += direction * (received + advanceTotals[name])

      for (const op_type of [1, 2]) {
        const { [`${capitalize(name)}List`]: rows, ...totals } = stock(`Get${capitalize(name)}List`, {
          op_type,
          pageSize: 999,
          pageIndex: 1,
        })
        for (const sum of ['total_amount', 'amount', 'amount_balance'])
          expect(Number(totals[sum]), `${name}: ${sum}`).toEqual(
            closeToSum(sumBy(rows as Reply[], (row) => row[sum])),
          )
      }
    }
    // Costs and commissions of a sale have to be the same in all reports.
    const { SalesGrossProfitList: earned } = stock('SalesGrossProfit', { pageSize: 999, pageIndex: 1 })
    const sheets = (earned as Reply[]).map(({ id, amount, cost_price, order_no }) => {
      const sheet = stock('GetSalesProfitInfo', { salesId: id }).SalesProfitInfo
      const { op_type, carriage } = infoOf(tradeSides.sales, id)
      const goods = sheet.sale_price - (op_type === 2 ? -carriage : Number(carriage))
      expect([Number(amount), Number(cost_price)], order_no).toEqual(
        [goods, +sheet.purchase_price].map(closeToSum),
      )
      return sheet as Reply
    })
    // Whatever was entered or corrected since, goods cost what a new calculation gives.
    while (continueCostUpdates(db, book.actor.now)) continue
    for (const sale of book.all(tradeSides.sales.kind, { where: { op_type: 1, order_status: 2 } }))
      for (const line of sale.product_list)
        expect(line.cost, `cost in ${sale.order_no}`).toEqual(closeToSum(soldCost(book, sale, line)))
    const { CommissionList } = stock('GetCommissionToPayList', { pageSize: 999, pageIndex: 1 })
    expect(
      sumBy(CommissionList as Reply[], ({ amount }) => amount),
      'commissions',
    ).toEqual(
      closeToSum(sumBy(sheets, (sheet) => sheet.sales_commission_amount - sheet.technical_installation_fee)),
    )

    for (const [id, expected] of toBuy)
      expect(book.get(purchaseBill, id).to_buy, 'purchase list').toEqual(closeToSum(expected))
    const stands = balancesBy(book, 'stock', 'item')
    for (const [id, count] of expectedStock)
      expect(stands.get(id)?.quantity ?? 0, `stock of ${id}`).toEqual(closeToSum(count))
    const reserved = balancesBy(book, 'reserved', 'item')
    for (const [id, count] of expectedReserved)
      expect(reserved.get(id)?.quantity ?? 0, `reserved of ${id}`).toEqual(closeToSum(count))
    expect(balance(book, 'serial').quantity, 'serial numbers').toBe(expectedStock.get(pump))
    expect(inAccounts() - start, 'accounts').toEqual(
      closeToSum(expectedMoney - balance(book, 'petty_cash', { party: employee_id }).amount),
    )
  }

  /** Checks that an action is refused exactly if its flag in the reply is off. */
  function tryFlags() {
    const refusal = (action: string, fields: object) => {
      let errorMessage = ''
      dryRun(db, () => {
        try {
          stock(action, fields)
        } catch (error) {
          errorMessage = (error as Error).message
        }
      })
      return errorMessage
    }
    for (const side of sides)
      for (const id of ids[side.name].slice(-12)) {
        const { action_list: can, order_no, product_list: product_data, op_type } = infoOf(side, id)
        const of = capitalize(side.name)
        const step = refusal('StockInOut', {
          op_type: stepCodes[side.name][parseDocumentType({ op_type })],
          data_id: id,
        })
        const told = {
          payment: refusal(`${of}Payment`, { [side.idField]: id, ...paid(side), amount: 0 }),
          revoke: refusal(`Revoke${of}`, { [side.idField]: id }),
          edit: refusal(`Save${of}`, { [side.idField]: id, product_data }),
          delete: refusal(`Delete${of}`, { [side.idField]: id }),
          audit: refusal(`Audit${of}`, { [side.idField]: id, auditType: 1 }),
          stock_in: step === '请选择序列号' ? '' : step,
        }
        for (const [flag, refused] of Object.entries(told))
          expect(can[flag], `${flag} of ${order_no}: ${refused}`).toBe(refused ? '0' : '1')
      }
  }
  return { book, step, check, tryFlags }
}

test.each([1, 2, 3, 4])(
  'documents, debts, accounts, advances and stock stay consistent after random actions (%i)',
  (seed) => {
    const trade = openTrade(seed)
    runRandomSteps(trade)
    trade.tryFlags()
  },
)

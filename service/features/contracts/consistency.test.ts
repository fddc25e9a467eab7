import { expect, test } from 'vitest'
import { auditSetting, dryRun } from '../../core'
import { closeToSum, seededRandom, sumBy, runRandomSteps } from '../../core/consistency.testing'
import type { Reply } from '../../testing'
import { counterparty } from '../../records/masterData/counterparties'
import { department, employee } from '../../records/masterData/staff'
import { product } from '../../records/goods/products'
import { purchaseBill } from '../../records/deals/purchaseBills'
import { type TradeSide, tradeSides } from '../../records/deals/tradeSides'
import { pettyCash } from '../../records/money/loans'
import { openShop } from '../trade/shop.testing'

// Runs random actions on contracts, on orders that deliver them and on their bills and debts; many are refused. After each,
// the remaining quantities and amounts have to match the records.

const sides = Object.values(tradeSides)
const capitalize = (name: string) => name[0]!.toUpperCase() + name.slice(1)

/** A shop with two partners; whatever names the department needs approval. */
function openContracts(seed: number) {
  const { upTo, one } = seededRandom(seed)
  const shop = openShop({ sales_minus: 1, contract_audited_edit: seed % 2 })
  const { ask, stock, book, db, typed, pot, paytype_id, warehouse_id } = shop
  const contracts = (action: string, fields: object = {}) => ask(`ContractInvoiceService.${action}`, fields)
  const finance = (action: string, fields: object = {}) => ask(`FinanceService.${action}`, fields)
  const parties = [shop.payee_id, book.save(counterparty, { customer_name: '恒信' }).id]
  const employee_id = book.save(employee, { real_name: '周禾' }).id
  book.patch(product, pot, { sales_commission_rate: 10 })
  const approvedDepartment = book.save(department, { department_name: '市场部' }).id
  const purchaseListIds = [1, 2, 3].map(() => book.save(purchaseBill, { product_id: pot, quantity: 7 }).id)
  const user_list = [{ user_id: book.actor.user.id, user_name: '', audit_user_group_id: 0 }]
  const dept_audit_user_list = [{ item_id: approvedDepartment, user_list }]
  for (const { kind, contract, bills, debts } of sides)
    for (const { approvalCode: workflow_type } of [kind, contract.kind, bills.kind, debts.kind])
      book.save(auditSetting, { workflow_type, audit_mode: 2, audit_type: 1, dept_audit_user_list })

  const ids = { sales: [] as number[], purchase: [] as number[] }
  const money = (most: unknown) => upTo(Math.max(0, Math.round(Number(most) * 100)) + 1) / 100
  const infoOf = (contractId: number, more: object = {}): Reply =>
    contracts('GetContractInfo', { contractId, ...more }).ContactInfo

  const line = ({ name }: TradeSide) => ({
    id: 0,
    product_id: pot,
    unit: '个',
    quantity: upTo(6),
    sale_price: money(20),
    tax_rate: one([0, 13]),
    bill_id: name === 'purchase' && !upTo(4) ? one(purchaseListIds) : 0,
  })
  const head = () => ({
    payee_id: one(parties),
    employee_id,
    department_id: one([0, 0, 0, approvedDepartment]),
    date: `2026-03-0${1 + upTo(9)}`,
    discount_amount: one([0, 3]),
    contract_amount_type: one([1, 1, 2]),
    total_amount: 1 + money(200),
    status: one([0, 1, 1, 1]),
  })
  function createContract(side: TradeSide) {
    const product_data = Array.from({ length: 1 + upTo(3) }, () => line(side))
    const { contract_type } = side.contract
    ids[side.name].push(contracts('SaveContract', { contract_type, ...head(), product_data }).id)
  }
  function edit(side: TradeSide, contractId: number) {
    const lines = infoOf(contractId).product_list.map((old: Reply) => ({ ...old, quantity: upTo(8) }))
    const kept = upTo(3) ? { payee_id: infoOf(contractId).payee_id, status: 1 } : {}
    contracts('SaveContract', {
      contractId,
      ...head(),
      ...kept,
      product_data: [...lines.slice(upTo(2)), line(side)],
    })
  }
  function deliver(side: TradeSide, contract_id: number) {
    const { product_list, payee_id, discount_amount } = infoOf(contract_id, { is_deliver: 1 })
    stock(`Save${capitalize(side.name)}`, {
      op_type: 1,
      contract_id,
      payee_id,
      warehouse_id,
      discount_amount,
      department_id: one([0, 0, 0, approvedDepartment]),
      date: '2026-03-12',
      product_data: product_list.map(({ id, quantity, sale_price, ...goods }: Reply) => ({
        contract_product_id: id,
        product_id: goods.product_id,
        unit: goods.unit,
        quantity: upTo(quantity + 2),
        [side.priceField]: sale_price,
      })),
    })
  }
  function pay(side: TradeSide, contractId: number) {
    const { amount_balance: most } = infoOf(contractId)
    const [now, open] = [one([0, money(most), Number(most)]), one([0, 0, money(most)])]
    contracts('ContractPayment', {
      contractId,
      pay_amount: now,
      unpay_amount: open,
      offset_amount: one([0, 0, money(20)]),
      petty_cash_amount: one([0, 0, money(20)]),
      category_id: typed(side.name === 'sales' ? 'incometype' : 'expendituretype'),
      paytype_id,
      date: '2026-03-13',
    })
  }

  /** Orders, bills and debts of a contract. */
  const ordersOf = (side: TradeSide, contract_id: number) => book.all(side.kind, { where: { contract_id } })
  const billsOf = (side: TradeSide, contract_id: number) =>
    book.all(side.bills.kind, { where: { contract_id } })
  const debtsOf = (side: TradeSide, contract_id: number) =>
    book.all(side.debts.kind, { where: { contract_id } })

  function changeOrder(side: TradeSide, id: number) {
    const order = one(ordersOf(side, id))
    if (!order) return
    const name = capitalize(side.name)
    const key = { [side.idField]: order.id }
    const saved = {
      ...key,
      date: order.date,
      product_data: order.product_list.map((each) => ({ ...each, quantity: 1 + upTo(5) })),
    }
    one([
      () => stock(`Audit${name}`, { ...key, auditType: one([1, 1, 2]) }),
      () => stock(`Revoke${name}`, key),
      () => stock(`Save${name}`, saved),
      () => stock(`Delete${name}`, key),
      // An order that delivers a contract can't be paid itself.
      () => stock(`${name}Payment`, { ...key, amount: 0, paytype_id }),
    ])()
  }
  function changeMoney(side: TradeSide, id: number) {
    const { bills, debts } = side
    const [bill, debt] = [one(billsOf(side, id)), one(debtsOf(side, id))]
    const [ofBill, ofDebt] = [capitalize(bills.kind.name), capitalize(debts.kind.name)]
    const paid = {
      [`${bills.kind.name}_id`]: bill?.id,
      cancellation_ids: debt?.id,
      cancellation_amount: 1,
    }
    const steps = [
      ...(bill
        ? [
            () => finance(`Audit${ofBill}`, { [bills.idField]: bill.id, auditType: one([1, 1, 2]) }),
            () => finance(`Delete${ofBill}`, { [bills.idField]: bill.id }),
            () =>
              finance(`Save${ofBill}`, {
                [bills.idField]: bill.id,
                money: money(bill.money * 1.5),
                payee_id: one(parties),
              }),
            // A bill of the contract can't settle a debt as well.
            () => finance(side.name === 'sales' ? 'ReceiveDebtByIncome' : 'PayDebtByExpenditure', paid),
          ]
        : []),
      ...(debt
        ? [
            () => finance(`Audit${ofDebt}`, { [debts.idField]: debt.id, auditType: one([1, 1, 2]) }),
            () => finance(`Delete${ofDebt}`, { [debts.idField]: debt.id }),
            () =>
              finance(`Save${ofBill}`, {
                money: money(debt.amount),
                bad_amount: one([0, 0.5]),
                payee_id: debt.payee_id,
                relation_id: debt.id,
                relation_type: 1,
                category_id: typed(side.name === 'sales' ? 'incometype' : 'expendituretype'),
                paytype_id,
                [bills.dateField]: '2026-03-14',
              }),
          ]
        : []),
    ]
    if (steps.length) one(steps)()
  }
  /** Returns some of the delivered goods. */
  function createReturn(side: TradeSide, id: number) {
    const order = one(ordersOf(side, id))
    if (!order) return
    const name = capitalize(side.name)
    const product_data = order.product_list.map(({ id: refund_product_id, product_id, unit, quantity }) => ({
      refund_product_id,
      product_id,
      unit,
      quantity: 1 + upTo(quantity),
    }))
    const { payee_id } = order
    const head = { op_type: 2, relation_id: order.id, payee_id, warehouse_id, date: '2026-03-14' }
    const back = stock(`Save${name}`, { ...head, product_data }).id
    stock(`${name}Payment`, { [side.idField]: back, amount: 0, paytype_id })
  }
  const decide = (_: TradeSide, contractId: number) =>
    contracts('AuditContract', { contractId, auditType: one([1, 1, 1, 2]) })
  function remove({ name }: TradeSide, contractId: number) {
    contracts('DeleteContract', { contractId })
    ids[name].splice(ids[name].indexOf(contractId), 1)
  }
  function addFunds() {
    const common = { paytype_id, date: '2026-03-02' }
    for (const payee_id of parties) {
      finance('SavePreReceivable', { ...common, payee_id, add_type: 'pre_receive', amount: 30 })
      finance('SavePrePayable', { ...common, payee_id, add_type: 'pre_pay', amount: 30 })
    }
    book.save(pettyCash, { category_id: 3, employee_id, money: 50, ...common })
  }
  addFunds()

  const steps = [
    deliver,
    deliver,
    pay,
    pay,
    changeOrder,
    changeOrder,
    createReturn,
    changeMoney,
    changeMoney,
    decide,
    edit,
    createContract,
    remove,
  ]
  function step() {
    const side = one(sides)
    const id = one(ids[side.name]) ?? 0
    ;(ids[side.name].length < 4 ? createContract : one(steps))(side, id)
  }

  function check() {
    const toBuy = new Map(purchaseListIds.map((id) => [id, 7]))
    for (const side of sides) {
      for (const id of ids[side.name]) {
        const info = infoOf(id)
        // While a correction awaits approval, the approved contract is still delivered and paid.
        const agreed = book.get(side.contract.kind, id)
        const isInEffect = ({ audit_status }: { audit_status: number }) =>
          audit_status === 1 || audit_status === 3
        const orders = ordersOf(side, id).filter((each) => isInEffect(each) && each.order_status === 2)
        const booked = [
          ...billsOf(side, id)
            .filter(isInEffect)
            .map(({ money }) => money),
          ...debtsOf(side, id)
            .filter(isInEffect)
            .map(({ amount }) => amount),
        ]
        const of = info.contract_no
        if (orders.length || booked.length) expect(agreed.audit_status, of).toBe(3)
        if (isInEffect(agreed))
          for (const { bill_id, quantity, ratio } of agreed.product_list)
            if (bill_id) toBuy.set(bill_id, toBuy.get(bill_id)! - quantity * ratio)

        const open = agreed.total_amount - sumBy(booked, (amount) => amount)
        expect(Number(info.amount_balance), `${of}: open`).toEqual(closeToSum(open))
        expect(open, of).toBeGreaterThan(-0.001)
        const rest = new Map<number, number>(
          infoOf(id, { is_deliver: 1 }).product_list.map((each: Reply) => [each.id, each.quantity]),
        )
        for (const { id: place, quantity } of agreed.product_list) {
          const lines = orders.flatMap(({ product_list }) => product_list)
          const gone = sumBy(
            lines.filter(({ contract_product_id }) => contract_product_id === place),
            (each) => each.quantity,
          )
          expect(rest.get(place) ?? 0, `${of}: left`).toEqual(
            closeToSum(agreed.audit_status === 3 ? quantity - gone : 0),
          )
          expect(gone, of).toBeLessThanOrEqual(quantity)
        }
        expect(info.deliver_quantity, of).toEqual(closeToSum(sumBy(orders, ({ quantity }) => quantity)))
        const received = billsOf(side, id).filter(({ audit_status }) => audit_status === 3)
        const later = debtsOf(side, id).filter(({ audit_status }) => audit_status === 3)
        expect(Number(info.amount), `${of}: paid`).toEqual(
          closeToSum(
            sumBy(received, ({ money }) => money) +
              sumBy(later, (each) => each.amount - each.amount_balance + each.written_off),
          ),
        )
      }
      for (const deliver_status of ['', 1, 11, 2, 3, 4]) {
        const { contract_type } = side.contract
        const asked = { contract_type, deliver_status, pageSize: 999 }
        const { ContractList: rows, RecordCount, ...sums } = contracts('GetContractList', asked)
        expect(RecordCount).toBe(rows.length)
        if (deliver_status) for (const row of rows) expect(row.deliver_status).toBe(deliver_status)
        const figures = { total_amount: 'total_amount', amount_balance: 'amount_balance', total_quantity: 'quantity', total_deliver_quantity: 'deliver_quantity' } // prettier-ignore
        for (const [sum, of] of Object.entries(figures))
          expect(Number(sums[sum]), `${sum} of state ${deliver_status}`).toEqual(
            closeToSum(sumBy(rows, (row: Reply) => row[of])),
          )
      }
    }
    // Employees get the commissions of a contract with the orders that deliver it, less those of returned goods.
    const commissionOf = (sheet: Reply) => Number(sheet.sales_commission_amount)
    const earnedBy = (salesId: number) =>
      commissionOf(stock('GetSalesProfitInfo', { salesId }).SalesProfitInfo)
    const isClosed = { audit_status: 3, order_status: 2 }
    const closedSales = book.all(tradeSides.sales.kind, { where: isClosed })
    const { CommissionList } = stock('GetCommissionToPayList', { pageSize: 999, pageIndex: 1 })
    expect(
      sumBy(CommissionList as Reply[], ({ amount }) => amount),
      'commissions',
    ).toEqual(closeToSum(sumBy(closedSales, ({ id }) => earnedBy(id))))
    for (const contractId of ids.sales) {
      const { deliver_status, contract_no } = infoOf(contractId)
      const orders = closedSales.filter((order) => order.contract_id === contractId && order.op_type === 1)
      const isApproved = orders.length === ordersOf(tradeSides.sales, contractId).length
      if (deliver_status !== 4 || !isApproved) continue
      const sheet = contracts('GetContractProfitInfo', { contractId }).ContractProfitInfo
      expect(commissionOf(sheet), `${contract_no}: commissions`).toEqual(
        closeToSum(sumBy(orders, ({ id }) => earnedBy(id))),
      )
    }

    for (const [id, expected] of toBuy)
      expect(book.get(purchaseBill, id).to_buy, 'purchase list').toEqual(closeToSum(expected))
  }

  /** Checks that an action is refused exactly if its flag in the reply is off. */
  function tryFlags() {
    const refusal = (run: () => unknown) => {
      let errorMessage = ''
      dryRun(db, () => {
        try {
          run()
        } catch (error) {
          errorMessage = (error as Error).message
        }
      })
      return errorMessage
    }
    for (const side of sides)
      for (const contractId of ids[side.name]) {
        const { action_list: can, contract_no, product_list: product_data, ...info } = infoOf(contractId)
        const { payee_id, contract_amount_type, total_amount } = info
        const same = { contractId, status: 1, payee_id, contract_amount_type, total_amount, product_data }
        const told = {
          edit: refusal(() => contracts('SaveContract', same)),
          delete: refusal(() => contracts('DeleteContract', { contractId })),
          audit: refusal(() => contracts('AuditContract', { contractId, auditType: 1 })),
          payment: refusal(() => contracts('ContractPayment', { contractId, unpay_amount: 0.01 })),
          commission: refusal(() => contracts('GetContractProfitInfo', { contractId })),
        }
        // A correction may ask for less than what was delivered or booked since.
        const isOutdated = (refused: string) => /^(交付数量不能大于|该合同已处理财务)/.test(refused)
        for (const [flag, refused] of Object.entries(told).filter(([, text]) => !isOutdated(text)))
          expect(can[flag], `${flag} of ${contract_no}: ${refused}`).toBe(refused ? '0' : '1')
      }
  }
  return { book, step, check, tryFlags }
}

test.each([1, 2, 3, 4])(
  'contracts stay consistent with their orders, bills and debts after random actions (%i)',
  (seed) => {
    const contracts = openContracts(seed)
    runRandomSteps(contracts)
    contracts.tryFlags()
  },
)

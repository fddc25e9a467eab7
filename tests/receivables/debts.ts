import type { App } from '../app'

type Side = 'Receivable' | 'Payable'
/** Creates a debt through the service. Returns its id and its counterparty. */
export async function createDebt(
  app: App,
  side: Side,
  amount: number,
  more: { party?: string; [field: string]: unknown } = {},
) {
  const { party = '晨光文具店', ...fields } = more
  const { CustomerList } = await app.ask('CustomerService', 'GetCustomerList', { keyword: party })
  const { CategoryList } = await app.ask('CategoryService', 'GetCategoryList', {
    category_type: side === 'Payable' ? 'payabletype' : 'receivabletype',
  })
  const payee_id: number = CustomerList[0].id
  const { id } = await app.ask('FinanceService', `Save${side}`, {
    payee_id,
    amount,
    category_id: CategoryList[0].category_id,
    date: '2026-03-02',
    remark: '春季备货',
    ...fields,
  })
  return { id: id as number, payee_id, payee_name: party }
}

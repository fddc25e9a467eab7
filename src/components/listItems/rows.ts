import type { RowOf } from '@/common/replies'
import type {
  EmployeeServiceUrl,
  FinanceServiceUrl,
  MemberServiceUrl,
  StockServiceUrl,
} from '@/shared/services'

// What the rows here read of a record is what the list of its kind tells.

type Finance = typeof FinanceServiceUrl
/** Among the bills of a project may stand credits that have settled its debts. */
interface Credit {
  credit_id?: number | string
}
export type IncomeRow = RowOf<Finance, 'GetIncomeList', 'IncomeList'> & Credit
export type SpendRow = RowOf<Finance, 'GetExpenditureList', 'ExpenditureList'> & Credit
export type DebtRow = RowOf<Finance, 'GetReceivableList', 'ReceivableList'>
export type BadRow = RowOf<Finance, 'GetAccountBadList', 'AccountBadList'>
export type AdvanceRow = RowOf<Finance, 'GetPreReceivableList', 'PreReceivableList'>

type Stock = typeof StockServiceUrl
export type SaleRow = RowOf<Stock, 'GetSalesList', 'SalesList'>
export type StockOrderRow = RowOf<Stock, 'GetInboundList', 'InboundList'>
export type CommissionRow = RowOf<Stock, 'GetCommissionToPayList', 'CommissionList'>

type Employee = typeof EmployeeServiceUrl
export type ClaimRow = RowOf<Employee, 'GetReimbursementList', 'reimbursementList'>
export type PieceworkRow = RowOf<Employee, 'GetPieceworkListByUserId', 'PieceworkList'>
export type TimeworkRow = RowOf<Employee, 'GetTimeworkListByUserId', 'TimeworkList'>
export type WageRow = RowOf<Employee, 'GetPayrollDetailList', 'PayrollList'>

type Member = typeof MemberServiceUrl
export type BalanceRow = RowOf<Member, 'GetAccountList', 'AccountList'>
export type CreditRow = RowOf<Member, 'GetIntegralList', 'IntegralList'>
export type PackageUseRow = RowOf<Member, 'GetPackageConsumeList', 'ConsumeList'>

import type { RowOf } from '@/common/replies'
import type {
  EmployeeServiceUrl,
  FinanceServiceUrl,
  MemberServiceUrl,
  StockServiceUrl,
} from '@/shared/services'

// Types of the records that the rows in this folder show: those in the replies of the lists.

type Finance = typeof FinanceServiceUrl
/** The list of a project's bills also contains credits that were offset against its debts. They have this id. */
interface Credit {
  credit_id?: number | string
}
export type IncomeRow = RowOf<Finance, 'GetIncomeList', 'IncomeList'> & Credit
export type SpendRow = RowOf<Finance, 'GetExpenditureList', 'ExpenditureList'> & Credit
export type DebtRow = RowOf<Finance, 'GetReceivableList', 'ReceivableList'>
export type BadDebtRow = RowOf<Finance, 'GetAccountBadList', 'AccountBadList'>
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
export type MemberBalanceRow = RowOf<Member, 'GetAccountList', 'AccountList'>
export type PointsRow = RowOf<Member, 'GetIntegralList', 'IntegralList'>
export type PackageUseRow = RowOf<Member, 'GetPackageConsumeList', 'ConsumeList'>

// URLs and account of the services. They are set when the app is built.

// The local service imports this file, too. There `import.meta.env` doesn't exist.
const env: Partial<ImportMetaEnv> = import.meta.env ?? {}

/** Origin of the services. Empty if it is the same as that of the app. */
export const serviceHost: string = env.VITE_SERVICE_HOST ?? ''
/** Origin of the services, never empty, for links that are opened outside the app. */
export const webHost: string = serviceHost || (globalThis.location?.origin ?? '')

export const UserServiceUrl = `${serviceHost}/UserService.ashx` as const
export const FinanceServiceUrl = `${serviceHost}/FinanceService.ashx` as const
export const CategoryServiceUrl = `${serviceHost}/CategoryService.ashx` as const
export const CustomerServiceUrl = `${serviceHost}/CustomerService.ashx` as const
export const StockServiceUrl = `${serviceHost}/StockService.ashx` as const
export const ProductionServiceUrl = `${serviceHost}/ProductionService.ashx` as const
export const MemberServiceUrl = `${serviceHost}/MemberService.ashx` as const
export const ContractInvoiceServiceUrl = `${serviceHost}/ContractInvoiceService.ashx` as const
export const ProjectServiceUrl = `${serviceHost}/ProjectService.ashx` as const
export const EmployeeServiceUrl = `${serviceHost}/EmployeeService.ashx` as const
export const WorkflowServiceUrl = `${serviceHost}/WorkflowService.ashx` as const
export const InvestmentBonusServiceUrl = `${serviceHost}/InvestmentBonusService.ashx` as const
export const ReportServiceUrl = `${serviceHost}/ReportService.ashx` as const
export const MemorandumServiceUrl = `${serviceHost}/MemorandumService.ashx` as const
export const AssetServiceUrl = `${serviceHost}/AssetService.ashx` as const
export const FeedbackServiceUrl = `${serviceHost}/FeedbackService.ashx` as const
export const ArticleServiceUrl = `${serviceHost}/ArticleService.ashx` as const
export const AppServiceUrl = `${serviceHost}/AppService.ashx` as const

/** Pages for a web view: one to pick a place on the map, and one that shows the point in its query. */
export const MapAddressSelectUrl = `${serviceHost}/amap/mapAddressSelect.aspx`
export const MapAddressUrl = `${serviceHost}/amap/mapAddress.aspx`

/** Page that shows a shared record to anyone who has its link. */
export const sharedPagesUrl = `${webHost}/cashshare/index.html`

/** Account with which the app identifies itself to the services. */
export const appAccount = 'rdq-mp'
export const appPassword: string = env.VITE_APP_PASSWORD ?? ''

/** Phone on which the app runs (`apptype`). The update check has other codes, see `updateAppTypes`. */
export const clientTypes = { android: 3, iphone: 5 } as const

/** Number of rows per page in all paged lists. */
export const ComonPageSize = 20
/** Login name of the account with which app stores review the app. Some entries and hints are hidden from it. */
export const reviewAccount: string = env.VITE_REVIEW_ACCOUNT ?? ''

// How the app reaches its services. Fixed when the app is built.

// The local service reads some of this too, where no build has set an environment.
const env: Partial<ImportMetaEnv> = import.meta.env ?? {}

/** Empty: the services live where the app came from. */
export const host: string = env.VITE_SERVICE_HOST ?? ''
/** The same as a whole address, for links that leave the app. */
export const webHost: string = host || (globalThis.location?.origin ?? '')

export const UserServiceUrl = `${host}/UserService.ashx` as const
export const FinanceServiceUrl = `${host}/FinanceService.ashx` as const
export const CategoryServiceUrl = `${host}/CategoryService.ashx` as const
export const CustomerServiceUrl = `${host}/CustomerService.ashx` as const
export const StockServiceUrl = `${host}/StockService.ashx` as const
export const ProductionServiceUrl = `${host}/ProductionService.ashx` as const
export const MemberServiceUrl = `${host}/MemberService.ashx` as const
export const ContractInvoiceServiceUrl = `${host}/ContractInvoiceService.ashx` as const
export const ProjectServiceUrl = `${host}/ProjectService.ashx` as const
export const EmployeeServiceUrl = `${host}/EmployeeService.ashx` as const
export const WorkflowServiceUrl = `${host}/WorkflowService.ashx` as const
export const InvestmentBonusServiceUrl = `${host}/InvestmentBonusService.ashx` as const
export const ReportServiceUrl = `${host}/ReportService.ashx` as const
export const MemorandumServiceUrl = `${host}/MemorandumService.ashx` as const
export const AssetServiceUrl = `${host}/AssetService.ashx` as const
export const FeedbackServiceUrl = `${host}/FeedbackService.ashx` as const
export const ArticleServiceUrl = `${host}/ArticleService.ashx` as const
export const AppServiceUrl = `${host}/AppService.ashx` as const

/** Pages for a web view: the place picker, and the viewer of the point that the query names. */
export const MapAddressSelectUrl = `${host}/amap/mapAddressSelect.aspx`
export const MapAddressUrl = `${host}/amap/mapAddress.aspx`

/** Shows a record to whoever has a link to it with its key. */
export const sharedPagesUrl = `${webHost}/cashshare/index.html`

/** How the app names itself to the services. */
export const appAccount = 'rdq-mp'
export const appPassword: string = env.VITE_APP_PASSWORD ?? ''

/** Rows per page of every paged list. */
export const ComonPageSize = 20
/** Who signs in under this name reviews the app for a store: some entries and hints are hidden. */
export const reviewAccount: string = env.VITE_REVIEW_ACCOUNT ?? ''

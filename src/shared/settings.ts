/** Values of the company settings that can be switched on and off. 0 means that nobody has changed the setting yet. */
export const onOffSettings = { on: 1, off: 2 } as const

/** Whether each setting is on until somebody changes it. */
const defaults = {
  sales_minus: false,
  select_product_repeat: false,
  purchased_sync_price: false,
  sale_get_last_price: false,
  inventory_in_out: false,
  project_include_inoutbound: false,
  sales_inventory_mode: true,
  purchase_inventory_mode: true,
  select_product_show_zero: true,
  is_sync_last_payee_employee: true,
  minus_stock_is_stat: true,
}
type OnOffSetting = keyof typeof defaults

/** Whether a company setting is on. Uses the default if nobody has changed it yet. */
export const isSettingOn = (settings: Partial<Record<OnOffSetting, unknown>>, name: OnOffSetting) =>
  defaults[name] ? settings[name] !== onOffSettings.off : settings[name] === onOffSettings.on

// Settings with several values to choose from.

/** Order of lists (`product_sort_type`, `receivable_payable_sort_type` and `receivable_payable_cancellation_sort_type`). */
export const sortDirections = { ascending: 1, descending: 2 } as const

/** Whether a list is sorted by time of entry or by date (`account_sort_field`, `receivable_payable_sort_field` …). */
export const dateSortFields = { entryTime: 1, date: 2 } as const

/** Order of bills (`account_sort_type`). */
export const billSortDirections = { newestFirst: 1, oldestFirst: 2 } as const

/** Whether products are sorted by name, or by the numbers that users give them (`product_sort_field`). */
export const productSortFields = { name: 1, number: 2 } as const

/** Where cost prices come from (`sales_order_cost_type` and `outbound_order_cost_type`): purchases, or they are always 0. */
export const costTypes = { latestPurchase: 1, averagePurchase: 2, zero: 3 } as const

/** Which fields the lines of documents have (`order_mode`). */
export const orderModes = { allFields: 1, fewFields: 2 } as const

/** Whether the picker of counterparties first shows all, or only customers or suppliers (`payee_selector_type`). */
export const partyPickerFilters = { all: 1, byRole: 2 } as const

/** Which fields a settings page is about (`custom_type` in its query). */
export const fieldSettingTypes = { finance: 1, products: 2 } as const

/** How often document numbers start again at 1 (`finance_voucher_rule` and `order_voucher_rule`). */
export const numberingRules = { daily: 1, monthly: 2, yearly: 3 } as const

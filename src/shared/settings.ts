/** Values of the company settings that can be switched on and off. 0: the company hasn't changed the setting yet. */
export const onOffSettings = { on: 1, off: 2 } as const

/** Settings that are on until the company changes them. The others are off. */
export const settingsOnByDefault = [
  'sales_inventory_mode',
  'purchase_inventory_mode',
  'select_product_show_zero',
  'is_sync_last_payee_employee',
  'minus_stock_is_stat',
] as const
type OnOffSetting =
  | (typeof settingsOnByDefault)[number]
  | 'sales_minus'
  | 'select_product_repeat'
  | 'purchased_sync_price'
  | 'sale_get_last_price'
  | 'inventory_in_out'
  | 'project_include_inoutbound'

/** Whether a company setting is on. Uses the default if the company hasn't changed it yet. */
export function isSettingOn(settings: Partial<Record<OnOffSetting, unknown>>, name: OnOffSetting): boolean {
  const isOnByDefault = (settingsOnByDefault as readonly string[]).includes(name)
  return isOnByDefault ? settings[name] !== onOffSettings.off : settings[name] === onOffSettings.on
}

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

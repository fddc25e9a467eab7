/** Period of a report, or of its rows (`stat_type`, in page queries also `searchType`). */
export const reportPeriods = { day: 1, month: 2, year: 3 } as const

/** Whether a range of dates is about the dates of records, or the days on which they were entered (`time_type`). */
export const dateTypes = { recordDate: 1, entryTime: 2 } as const

/** How a list is sorted, newest first (`sort_order`): by time of entry, date or last change. Some lists have other codes. */
export const sortOrderCodes = { entryTime: 1, date: 2, lastChange: 3 } as const

/** Period of the cash flow (`time_type` in its requests). */
export const flowPeriods = { month: 1, year: 2 } as const

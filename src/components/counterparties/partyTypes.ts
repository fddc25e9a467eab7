/**
 * What the picker of counterparties is opened for (`comeType`). `plain` only selects one, the others also show a balance.
 * Offsets have codes of their own, some with the same numbers.
 */
export const partyPickerTypes = {
  plain: 0,
  receiveDebt: 1,
  payDebt: 2,
  useReceivedAdvance: 3,
  usePaidAdvance: 4,
  showDebt: 5,
} as const
export type PartyPickerType = (typeof partyPickerTypes)[keyof typeof partyPickerTypes]

/** Which two balances an offset is between (`comeType` of the picker of counterparties). */
export const offsetPickerTypes = {
  receivedAdvanceWithReceivable: 5,
  bothAdvances: 6,
  paidAdvanceWithPayable: 7,
  receivableWithPayable: 8,
} as const
export type OffsetPickerType = (typeof offsetPickerTypes)[keyof typeof offsetPickerTypes]

// Rounding and comparison of numbers, for the app and the service.

/**
 * Compares two values as strings, since codes and ids may arrive as numbers or as strings. null, undefined and '' are equal.
 */
export const isSameValue = (a: unknown, b: unknown) => String(a ?? '') === String(b ?? '')

/** Rounds money to 2 decimals, half up. Returns NaN for a text that is no number, and 0 for ''. */
export const roundToCents = (value: unknown) => Number((Math.round(Number(value) * 100) / 100).toFixed(2))

/** Rounds the number with which a text begins: "12abc" is 12. */
const roundLeadingNumber = (decimals: number) => (value: unknown) =>
  Number(Number.parseFloat(String(value)).toFixed(decimals))

/** Rounds rates to 4 decimals. */
export const roundTo4Digits = roundLeadingNumber(4)
/** Rounds quantities to 6 decimals. */
export const roundTo6Digits = roundLeadingNumber(6)
/**
 * Rounds a quantity for display if it has six or more decimals. Returns other quantities unchanged.
 * - 1 or more: rounded to two decimals. 50.083333 becomes 50.08.
 * - Below 1: rounded to two significant digits. 0.083333 becomes 0.083.
 */
export const formatQuantity = <T>(quantity: T): T | number =>
  !/\.\d{6}/.test(String(quantity))
    ? quantity
    : Math.abs(Number(quantity)) < 1
      ? Number(Number(quantity).toPrecision(2))
      : roundToCents(quantity)
/** Rounds unit prices and production amounts to 8 decimals. Returns 0 for a text that is no number. */
export const roundTo8Digits = (value: unknown) => Number((Number(value) || 0).toFixed(8))
/**
 * Returns a unit price for display. Recurring decimals, such as those of one piece from a box of 7, are shortened, except in
 * prices below 0.001. Calculate with the original price only, and save only that.
 */
export const formatPrice = <T>(price: T): T | number =>
  /\.\d{7}/.test(String(price)) && Math.abs(Number(price)) >= 0.001 ? roundTo4Digits(price) : price

/** Alternative names of the rounding functions. */
export {
  roundToCents as numFilter,
  roundTo4Digits as numFilterFour,
  roundTo6Digits as numFilterSix,
  roundTo8Digits as numFilterEight,
}

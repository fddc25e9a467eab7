// How figures are rounded, in the app and in the books alike.

/** Codes arrive as numbers or as texts: "1" equals 1. */
export const same = (a: unknown, b: unknown) => String(a ?? '') === String(b ?? '')

/** Money: 2 decimals, a half goes up. No number gives NaN, an empty text 0. */
export const numFilter = (value: unknown) => Number((Math.round(Number(value) * 100) / 100).toFixed(2))

const leading = (decimals: number) => (value: unknown) =>
  Number(Number.parseFloat(String(value)).toFixed(decimals))

/** Rates: 4 decimals of the number that the text begins with. */
export const numFilterFour = leading(4)
/** Quantities: 6 decimals of the number that the text begins with. */
export const numFilterSix = leading(6)
/**
 * A quantity to be read: one without an end, such as 601 pieces in boxes of 12, is told shorter. Whatever is reckoned with
 * it takes all of it.
 */
export const shortQuantity = <T>(quantity: T): T | number =>
  !/\.\d{6}/.test(String(quantity))
    ? quantity
    : Math.abs(Number(quantity)) < 1
      ? Number(Number(quantity).toPrecision(2))
      : numFilter(quantity)
/** Unit prices and production amounts: 8 decimals; whatever is no number counts as 0. */
export const numFilterEight = (value: unknown) => Number((Number(value) || 0).toFixed(8))
/**
 * A price to be read: one without an end, as that of a piece from a box of 7, is told shorter. Whatever is reckoned with it, or
 * saved again, takes all of it. A tiny one is told as it is.
 */
export const shortPrice = <T>(price: T): T | number =>
  /\.\d{7}/.test(String(price)) && Math.abs(Number(price)) >= 0.001 ? numFilterFour(price) : price

// How words are compared. People type and paste the same number as 13800000003, 138 0000 0003, 138-0000-0003 or １３８…, and
// phones put signs around it that nobody sees.

/** A text without the width of its letters, their case and unseen signs, and with one kind of dash. */
const even = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\p{Cf}·•・]/gu, '')
    .replace(/\p{Pd}/gu, '-')
const joined = (text: string) => text.replace(/\s/g, '')

/** A text as it is spelled, dashes included. */
export const spelled = (text: string) => joined(even(text))
/** The same without dashes, as far as they make no difference, either. */
export const plain = (text: string) => spelled(text).replaceAll('-', '')

/** Whom or what a name or a telephone number means, also where a phone has written the country before it. */
export const meant = (name = '') => plain(name).replace(/^(\+|00)86(?=1\d{10}$)/, '')

/** In the number of a document a dash parts its day from its count. */
const dashes = /([a-z]{2}\d{2,8}-\d{3,})|-/g
/** Digits in capital letters, which no compared text has otherwise. */
const apart = (text: string) => text.replace(/\d/g, (digit) => 'ABCDEFGHIJ'[Number(digit)]!)

/**
 * What a keyword looks for. Dashes make no difference, but that 50 finds no XS260315-0001, which is of the 15th; nor does the
 * full stop that ends what was dictated.
 */
export function sought(keyword = ''): string {
  const words = keyword.replace(/。\s*$/, '')
  return /^\d{1,4}$/.test(spelled(words)) ? apart(spelled(words)) : meant(words)
}

/** Words in which keywords are looked for, each by itself; once more for a few digits, which no dash has brought together. */
export const findable = (words: unknown[]) =>
  words
    .map((word) => String(word ?? ''))
    .flatMap((word) => [...new Set([plain(word), apart(joined(even(word).replace(dashes, '$1')))])])
    .join('\n')

// How words are compared. People type and paste the same number as 13800000003, 138 0000 0003, 138-0000-0003 or １３８…, and
// phones put signs around it that nobody sees.

/** A text without the width of its letters, their case, blanks and unseen signs. */
const even = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s\p{Cf}·•・]/gu, '')
    .replace(/\p{Pd}/gu, '-')

/** The same without dashes. */
export const plain = (text: string) => even(text).replaceAll('-', '')

/** What a keyword looks for: a telephone number as it is dialled, also where a phone has written the country before it. */
export function sought(keyword = ''): string {
  const [, number] = /^(?:(?:\+|00)86)?(1\d{10}|0\d{9,11})$/.exec(plain(keyword)) ?? []
  return number ?? even(keyword)
}

/**
 * Words in which keywords are looked for, each by itself: with their dashes and without. Only numbers of documents, such as
 * XS260315-0001, keep them: 50 means none of the 15th.
 */
export const findable = (words: unknown[]) =>
  words
    .map((word) => even(String(word ?? '')))
    .flatMap((word) => [...new Set([word, word.replace(/([a-z]\d+-\d+)|-/g, '$1')])])
    .join('\n')

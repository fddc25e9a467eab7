// People type and paste the same phone number as 13800000003, 138 0000 0003, 138-0000-0003 or １３８…, and phones add invisible
// characters. So texts are normalized before they are searched or compared.

/** Converts full-width characters, capitals and all kinds of dashes, and removes invisible characters and middle dots. */
const normalizeText = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\p{Cf}·•・]/gu, '')
    .replace(/\p{Pd}/gu, '-')
const removeSpaces = (text: string) => text.replace(/\s/g, '')

/** Normalizes a text and removes its spaces. Dashes stay. */
export const normalizeSpelling = (text: string) => removeSpaces(normalizeText(text))
/** Normalizes a text and removes its spaces and dashes. Use it to compare codes that people type. */
export const compactText = (text: string) => normalizeSpelling(text).replaceAll('-', '')

/** Normalizes a phone number or a login name for comparison, and removes the country code of a Chinese mobile number. */
export const normalizePhoneOrName = (name = '') => compactText(name).replace(/^(\+|00)86(?=1\d{10}$)/, '')

/** Matches a document number such as XS260315-0001, whose dash separates the day from the count, or any other dash. */
const documentNumberOrDash = /([a-z]{2}\d{2,8}-\d{3,})|-/g
/** Writes digits as capital letters, which don't occur in normalized texts. */
const digitsToLetters = (text: string) => text.replace(/\d/g, (digit) => 'ABCDEFGHIJ'[Number(digit)]!)

/**
 * Splits a keyword into its words. A record is found if it contains all of them, in any order. The digits of a phone number
 * such as 138 0000 0003 are one word.
 */
export const splitKeyword = (keyword = ''): string[] =>
  /^\d{7,}$/.test(normalizePhoneOrName(keyword)) ? [keyword] : keyword.split(/\s+/).filter(Boolean)

/**
 * Prepares one word of a keyword for a search: `toSearchText(values).includes(toSearchTerm(word))`.
 *
 * Dashes are ignored. Only the dash in a document number separates short numbers (up to four digits): '50' doesn't find
 * 'XS260315-0001'.
 */
export function toSearchTerm(word: string): string {
  const spelling = normalizeSpelling(word.replace(/。\s*$/, ''))
  return /^\d{1,4}$/.test(spelling) ? digitsToLetters(spelling) : normalizePhoneOrName(spelling)
}

/** Returns whether a text from `toSearchText` contains all words of a keyword. An empty keyword finds everything. */
export const matchesKeyword = (searchText: string, keyword?: string): boolean =>
  splitKeyword(keyword).every((word) => searchText.includes(toSearchTerm(word)))

/**
 * Returns an SQL condition for a column with texts from `toSearchText` that contain all words of a keyword, and the value to
 * bind as `parameter`:
 *
 *     const [matches, keyword] = keywordCondition(fields.keyword, 'party.words')
 *     book.query(`select … where ${matches}`, { keyword })
 */
export function keywordCondition(
  keyword: string | undefined,
  column = 'words',
  parameter = '@keyword',
): [condition: string, value: string] {
  const terms = splitKeyword(keyword).map(toSearchTerm)
  if (terms.length < 2) return [`instr(${column}, ${parameter}) > 0`, terms[0] ?? '']
  return [
    `not exists (select 1 from json_each(${parameter}) where instr(${column}, value) = 0)`,
    JSON.stringify(terms),
  ]
}

/** Builds the text in which a search looks for keywords, from the values of a record. */
export const toSearchText = (values: unknown[]) =>
  values
    .map((value) => String(value ?? ''))
    // Short keywords are only found in the second text, which has letters in place of digits.
    .flatMap((value) => [
      ...new Set([
        compactText(value),
        digitsToLetters(removeSpaces(normalizeText(value).replace(documentNumberOrDash, '$1'))),
      ]),
    ])
    .join('\n')

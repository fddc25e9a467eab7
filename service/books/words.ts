// How words are compared. People type and paste the same number as 13800000003, 138 0000 0003, 138-0000-0003 or １３８…, and
// phones put signs around it that nobody sees.

/** A text without what makes no difference: the width of its letters, their case, blanks, dashes and unseen signs. */
export const plain = (text: string) =>
  text
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s\p{Cf}\p{Pd}·•・]/gu, '')

/** What a keyword looks for: a mobile number as it is kept, also where a phone has written the country before it. */
export const sought = (keyword = '') => plain(keyword).replace(/^(\+|00)86(?=1\d{10}$)/, '')

/** Words in which keywords are looked for, each by itself. */
export const findable = (words: unknown[]) => words.map((word) => plain(String(word ?? ''))).join('\n')

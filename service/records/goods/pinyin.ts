/** GB 2312 codes of the common characters, which are in the order of their pinyin. */
const codes = new Map<string, string>()
const decoder = new TextDecoder('gbk')
for (let first = 0xb0; first <= 0xf7; first++)
  for (let second = 0xa1; second <= 0xfe; second++)
    codes.set(decoder.decode(Uint8Array.of(first, second)), String.fromCharCode(first, second))

/**
 * Returns a key that sorts names by their pinyin, as in a dictionary: 白板, 笔, 彩纸. Digits and letters come first, rare
 * characters last.
 */
export const pinyinSortKey = (name: string) =>
  Array.from(name.toLowerCase(), (letter) => codes.get(letter) ?? letter).join('')

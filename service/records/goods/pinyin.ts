/** The usual characters, which their oldest code keeps in the order of their sounds. */
const codes = new Map<string, string>()
const decoder = new TextDecoder('gbk')
for (let first = 0xb0; first <= 0xf7; first++)
  for (let second = 0xa1; second <= 0xfe; second++)
    codes.set(decoder.decode(Uint8Array.of(first, second)), String.fromCharCode(first, second))

/** A text by which names sort as in a dictionary: 白板, 笔, 彩纸. Letters and digits come first, rare characters last. */
export const pinyinKey = (name: string) =>
  Array.from(name.toLowerCase(), (letter) => codes.get(letter) ?? letter).join('')

/** A typed number brought in order when its box is left: cut to the decimals, inside the bounds. '' stays ''. */
export function tidyNumber(text: string | number, { digits = 2, min = -Infinity, max = Infinity } = {}) {
  const typed = String(text ?? '').trim()
  const number = Number.parseFloat(typed)
  if (Number.isNaN(number)) return ''
  const [whole = '0', decimals = ''] = typed.split('.')
  const cut = Number(digits && decimals ? `${whole || 0}.${decimals.slice(0, digits)}` : whole || 0)
  const bounded = Math.min(max, Math.max(min, Number.isNaN(cut) ? number : cut))
  // A tiny price stays in figures: 0.00000012, not 1.2e-7.
  return bounded && Math.abs(bounded) < 1e-6 ? bounded.toFixed(digits).replace(/\.?0+$/, '') : String(bounded)
}

/** What may stand in a number box while it is typed: `0.`, `12.` and a lone sign are on their way to a number. */
export function typing(text: string, { digits = 2, negative = false } = {}) {
  const plain = text.normalize('NFKC').replaceAll('。', '.').trim() // A Chinese keyboard writes １２。５.
  const sign = negative && plain.startsWith('-') ? '-' : ''
  const [whole = '', ...rest] = plain.replace(/[^\d.]/g, '').split('.')
  return sign + whole + (rest.length && digits ? '.' + rest.join('').slice(0, digits) : '')
}

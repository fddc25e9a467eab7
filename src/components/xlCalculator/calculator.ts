// The amount calculator: an expression as text, worked out strictly from left to right.
// An operator stands in it with a blank on each side: "12 + 3 × 4".

export const ERROR = '错误'

const calculate: Record<string, (a: number, b: number) => number> = {
  '+': (a, b) => a + b,
  '-': (a, b) => a - b,
  '×': (a, b) => a * b,
  '÷': (a, b) => a / b,
}
const operator = / [-+×÷] /
const lastOperator = / [-+×÷] $/

/** The value of an expression as text. A lone number stays as typed. */
export function evaluate(expression: string) {
  const text = expression.replace(lastOperator, '')
  if (!operator.test(text)) return text
  const [first, ...rest] = text.split(' ')
  let value = Number(first)
  for (let i = 0; i < rest.length; i += 2) value = calculate[rest[i]!]!(value, Number(rest[i + 1]))
  if (!Number.isFinite(value)) return ERROR
  const whole = Number.isInteger(value) && Math.abs(value) < 1e21
  return String(whole ? value : Number(value.toPrecision(12)))
}

/** What the two lines of the calculator show. */
export interface Lines {
  expression: string
  result: string
}

/** The lines after a key: a digit, ".", an operator, "C", "=" or "delete". A key that doesn't fit changes nothing. */
export function press(lines: Lines, key: string): Lines {
  const { expression, result } = lines
  if (key === 'C') return { expression: '', result: '' }
  if (key === '=') return { expression, result: evaluate(expression) }
  if (key === 'delete') {
    const left = lastOperator.test(expression) ? expression.slice(0, -3) : expression.slice(0, -1)
    return { expression: left, result: evaluate(left) }
  }
  if (/\d/.test(key)) {
    const loneZero = / [-+×÷] 0$/.test(expression) || (key === '0' && expression === '0')
    if (loneZero) return lines
    const typed = expression + key
    return { expression: typed, result: operator.test(typed) ? evaluate(typed) : '' }
  }
  if (!expression || lastOperator.test(expression) || expression.endsWith('.')) return lines
  return { expression: expression + (key === '.' ? key : ` ${key} `), result }
}

// The amount calculator: an expression as text, evaluated strictly from left to right. Operators in it have a space on each
// side: "12 + 3 × 4".

export const errorText = '错误'

const operators: Record<string, (a: number, b: number) => number> = {
  '+': (a, b) => a + b,
  '-': (a, b) => a - b,
  '×': (a, b) => a * b,
  '÷': (a, b) => a / b,
}
const operatorPattern = / [-+×÷] /
const trailingOperator = / [-+×÷] $/

/**
 * Calculates an expression from left to right: "12 + 3 × 4" gives "60". Ignores an operator at the end. An empty expression
 * gives ''. A division by 0 gives `errorText`.
 */
export function evaluateExpression(expression: string) {
  const text = expression.replace(trailingOperator, '')
  if (!operatorPattern.test(text)) return text
  const [first, ...rest] = text.split(' ')
  let value = Number(first)
  for (let i = 0; i < rest.length; i += 2) value = operators[rest[i]!]!(value, Number(rest[i + 1]))
  if (!Number.isFinite(value)) return errorText
  const isPlainInteger = Number.isInteger(value) && Math.abs(value) < 1e21
  return String(isPlainInteger ? value : Number(value.toPrecision(12)))
}

/** The two lines that the calculator shows. */
export interface CalculatorDisplay {
  expression: string
  result: string
}

/**
 * Returns what the calculator shows after the user has pressed a key: a digit, ".", an operator, "C", "=" or "delete". A key
 * that isn't allowed at this point changes nothing.
 */
export function pressKey(display: CalculatorDisplay, key: string): CalculatorDisplay {
  const { expression, result } = display
  if (key === 'C') return { expression: '', result: '' }
  if (key === '=') return { expression, result: evaluateExpression(expression) }
  if (key === 'delete') {
    const lastLength = trailingOperator.test(expression) ? 3 : 1 // operators have a space on each side
    const remaining = expression.slice(0, -lastLength)
    return { expression: remaining, result: evaluateExpression(remaining) }
  }
  if (/\d/.test(key)) {
    const endsWithLoneZero = / [-+×÷] 0$/.test(expression) || (key === '0' && expression === '0')
    if (endsWithLoneZero) return display
    const typed = expression + key
    return { expression: typed, result: operatorPattern.test(typed) ? evaluateExpression(typed) : '' }
  }
  // A point or an operator can only follow a digit.
  if (!/\d$/.test(expression)) return display
  return { expression: expression + (key === '.' ? key : ` ${key} `), result }
}

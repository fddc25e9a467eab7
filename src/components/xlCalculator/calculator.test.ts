import { expect, test } from 'vitest'
import { evaluateExpression, pressKey } from './calculator'

// Keys in their order; "<" is the delete key.
const type = (keys: string) =>
  [...keys].reduce((lines, key) => pressKey(lines, key === '<' ? 'delete' : key), {
    expression: '',
    result: '',
  })

test.each([
  ['2+3×4', '2 + 3 × 4', '20'],
  ['10-2÷4', '10 - 2 ÷ 4', '2'],
  ['0.1+0.2', '0.1 + 0.2', '0.3'],
  ['10÷3', '10 ÷ 3', '3.33333333333'],
  ['1÷0', '1 ÷ 0', '错误'],
  ['0-1÷0', '0 - 1 ÷ 0', '错误'],
  ['0÷0', '0 ÷ 0', '错误'],
  ['1.5.2+1', '1.5.2 + 1', '错误'],
  ['3+05', '3 + 0', '3'],
  ['05', '05', ''],
  ['00', '0', ''],
  ['100', '100', ''],
  ['.1..+2+-.', '1.2 + ', ''],
  ['1+2.', '1 + 2.', '3'],
  ['12+<', '12', '12'],
  ['12+<5', '125', ''],
  ['7<', '', ''],
  ['7<<', '', ''],
  ['2×3=', '2 × 3', '6'],
  ['2×3C', '', ''],
])('the keys %s show %s and %s', (keys, expression, result) => {
  expect(type(keys)).toEqual({ expression, result })
})

test.each([
  ['', ''],
  ['12 + ', '12'],
  ['05', '05'],
  ['12.', '12.'],
  ['1 - 0.9', '0.1'],
  ['99999999999999999999 × 100', '1e+22'],
  ['0.00000015 × 1', '1.5e-7'],
  ['123456789012345 + 1', '123456789012346'],
])('the expression %s gives %s', (expression, value) => {
  expect(evaluateExpression(expression)).toBe(value)
})

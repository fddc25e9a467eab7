import { expect, test } from 'vitest'
import { ref } from 'vue'
import type { NumberLimits } from './numberText'
import { useNumberInput } from './useNumberInput'

function open(start: string | number, bounds: NumberLimits = {}) {
  const number = ref(start)
  const box = useNumberInput(number, () => bounds)
  const type = (text: string) => (box.setText(text), [box.text, number.value])
  return { number, box, type }
}

test('the text stays as typed while the number is normalized', () => {
  const { number, box, type } = open('', { min: 0, max: 50 })
  expect(type('12.')).toEqual(['12.', '12'])
  expect(type('120')).toEqual(['50', '50'])
  expect(type('-5')).toEqual(['-5', '0'])
  box.handleBlur()
  expect(box.text).toBe('0')
  number.value = 30 // the form has changed it meanwhile
  expect(box.text).toBe('30')
})

test.each([
  ['is held at the greatest number', '', '', '120.5', '119.68'],
  ['is held there also from its middle', '', '99', '12.5', '119.68'],
  ['drops its last decimals for those typed before them', '50.', '25', '71', '50.71'],
  ['takes no letter', '1', '5', 'x0', '105'],
])('a number typed key by key %s', (_, before, after, keys, text) => {
  const { box } = open(before + after, { max: 119.68 })
  const element = {
    value: before + after,
    selectionEnd: before.length,
    setSelectionRange: (_: number, end: number) => (element.selectionEnd = end),
  }
  for (const key of keys) {
    const { value, selectionEnd: caret } = element
    element.value = value.slice(0, caret) + key + value.slice(caret)
    element.selectionEnd = caret + 1
    box.readInput(element as unknown as HTMLInputElement)
  }
  expect([element.value, box.text]).toEqual([text, text])
})

test('a 0 disappears on focus, and focusing alone changes nothing', () => {
  const { number, box } = open(0)
  box.handleFocus()
  expect(box.text).toBe('')
  box.handleBlur()
  expect([box.text, number.value]).toEqual(['0', 0])

  const finer = open(0.12345)
  finer.box.handleFocus()
  finer.box.handleBlur()
  expect(finer.number.value).toBe(0.12345)
})

test('a price with many decimals is shown rounded, but keeps its value until the user changes it', () => {
  const { number, box, type } = open('14.28571429', { digits: 8 })
  box.handleFocus()
  box.handleBlur()
  expect([box.text, number.value]).toEqual(['14.2857', '14.28571429'])
  type('14.28571')
  type('1.23456789')
  box.handleBlur()
  expect([box.text, number.value]).toEqual(['1.23456789', '1.23456789'])
})

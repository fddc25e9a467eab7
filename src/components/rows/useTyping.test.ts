import { expect, test } from 'vitest'
import { ref } from 'vue'
import type { Bounds } from './typed'
import { useTyping } from './useTyping'

function open(start: string | number, bounds: Bounds = {}) {
  const number = ref(start)
  const box = useTyping(number, () => bounds)
  const type = (text: string) => (box.type(text), [box.text, number.value])
  return { number, box, type }
}

test('the text is left alone while the number is in order', () => {
  const { number, box, type } = open('', { min: 0, max: 50 })
  expect(type('12.')).toEqual(['12.', '12'])
  expect(type('120')).toEqual(['50', '50'])
  expect(type('-5')).toEqual(['-5', '0'])
  box.leave()
  expect(box.text).toBe('0')
  number.value = 30 // the form has corrected it meanwhile
  expect(box.text).toBe('30')
})

test('a 0 makes room, and a tap alone changes nothing', () => {
  const { number, box } = open(0)
  box.enter()
  expect(box.text).toBe('')
  box.leave()
  expect([box.text, number.value]).toEqual(['0', 0])

  const finer = open(0.12345)
  finer.box.enter()
  finer.box.leave()
  expect(finer.number.value).toBe(0.12345)
})

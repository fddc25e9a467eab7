import { expect, onTestFinished, test, vi } from 'vitest'
import { type Triers, secretFits, withSecrets } from './secrets'

test('a flood of names fills no memory, and lets in whoever comes during it', async () => {
  const triers: Triers = new Map()
  const enter = (name: string) => withSecrets(triers, '', () => secretFits('x', undefined, name))
  const order: string[] = []
  const flood = Array.from({ length: 220 }, (_, n) =>
    enter(`${n}`.repeat(10_000)).then(
      () => order.push('tried'),
      ({ message }) => order.push(message),
    ),
  )
  await enter('somebody').then(() => order.push('somebody'))
  expect(order.indexOf('somebody')).toBeLessThan(30)
  expect(order.filter((told) => told.includes('人数过多'))).toHaveLength(18)
  expect([...triers.keys()].every((key) => key.length < 50)).toBe(true)
  await Promise.all(flood)
  expect(order.filter((told) => told === 'tried')).toHaveLength(202)
})

test('nobody waits longer for the next try because the clock was set back', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const triers: Triers = new Map()
  const enter = () => withSecrets(triers, '', () => secretFits('x', undefined, 'somebody'))
  for (let n = 0; n < 5; n++) await enter()
  await expect(enter()).rejects.toThrow('请1秒后再试')
  vi.setSystemTime(Date.now() - 86_400_000)
  expect(await enter()).toBe(false)
})

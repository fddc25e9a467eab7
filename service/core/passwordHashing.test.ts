import { expect, onTestFinished, test, vi } from 'vitest'
import { type RateLimits, runWithHashing, verifySecret } from './passwordHashing'

test('during a flood of attempts, a user can sign in and the memory doesn’t fill up', async () => {
  const rateLimits: RateLimits = new Map()
  const signIn = (name: string) => runWithHashing(rateLimits, '', () => verifySecret('x', undefined, name))
  const order: string[] = []
  const flood = Array.from({ length: 220 }, (_, n) =>
    signIn(`${n}`.repeat(10_000)).then(
      () => order.push('tried'),
      ({ message }) => order.push(message),
    ),
  )
  await signIn('somebody').then(() => order.push('somebody'))
  // 18 are refused at once, and a few others finish first. On a busy machine there are more of them.
  expect(order.indexOf('somebody')).toBeLessThan(110)
  expect(order.filter((result) => result.includes('人数过多'))).toHaveLength(18)
  expect([...rateLimits.keys()].every((key) => key.length < 50)).toBe(true)
  await Promise.all(flood)
  expect(order.filter((result) => result === 'tried')).toHaveLength(202)
})

test('setting back the clock prolongs no waiting time', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const rateLimits: RateLimits = new Map()
  const signIn = () => runWithHashing(rateLimits, '', () => verifySecret('x', undefined, 'somebody'))
  for (let n = 0; n < 5; n++) await signIn()
  await expect(signIn()).rejects.toThrow('请1秒后再试')
  vi.setSystemTime(Date.now() - 86_400_000)
  expect(await signIn()).toBe(false)
})

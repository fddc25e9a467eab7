import { afterEach, expect, test, vi } from 'vitest'
import { readBody } from './requestBody'

afterEach(() => void vi.useRealTimers())

test('accepts a slow upload, and ends one that has stopped', async () => {
  vi.useFakeTimers()
  const seconds = (n: number) => new Promise((done) => setTimeout(done, n * 1000))
  let sent = 0
  async function* slow() {
    for (; sent < 100; sent++) {
      await seconds(20)
      yield Buffer.alloc(65_536)
    }
    await seconds(86_400)
  }
  const request = new Request('http://a', { method: 'POST', body: slow(), duplex: 'half' } as never)
  const read = async () => {
    for await (const _ of readBody(request)) continue
  }
  const outcome = read().catch(({ status }) => status)
  await vi.advanceTimersByTimeAsync((100 * 20 + 301) * 1000)
  expect([await outcome, sent]).toEqual([408, 100])
})

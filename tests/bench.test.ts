import { expect, test } from '@playwright/test'
import { measure } from '../bench/measurements'

test('the bench finds all that it measures', async () => {
  test.slow() // it opens a dozen browsers' first visits
  const figures = await measure({ runs: 1, rows: 40, records: 100 })
  for (const { name, value } of figures) expect(value, name).toBeGreaterThan(0)
})

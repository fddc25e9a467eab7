import { afterEach, describe, expect, it, vi } from 'vitest'
import {
  getDivideMouth,
  getDivideSeason,
  getDivideWeek,
  getDivideYear,
  getEndData,
  getMonthDays,
  getStartData,
  lastPickableDate,
} from './dates'

afterEach(() => vi.useRealTimers())

describe('periods', () => {
  it.each([
    ['2024-03-03', 'bz', '2024-02-26', '2024-03-03'], // a Sunday
    ['2024-12-30', 'bz', '2024-12-30', '2025-01-05'], // a Monday
    ['2024-02-10', 'by', '2024-02-01', '2024-02-29'],
    ['2025-01-01', 'jn', '2025-01-01', '2025-01-01'],
    ['2025-01-01', 'jt', '2025-01-01', '2025-01-01'],
    ['2025-01-01', 'zt', '2024-12-31', '2024-12-31'],
    ['2025-01-01', 'qt', '2024-12-30', ''],
    ['2025-01-01', 'sz', '', ''],
  ])('on %s, period %s is from %s to %s', (today, period, start, end) => {
    vi.setSystemTime(`${today}T23:30:00`)
    expect([getStartData(period), getEndData(period)]).toEqual([start, end])
  })
})

it('offers dates until the end of the year after 2030', () => {
  vi.setSystemTime('2030-12-31T12:00:00')
  expect([lastPickableDate(), lastPickableDate({ yearsAhead: 10 })]).toEqual(['2030-12-31', '2030-12-31'])
  vi.setSystemTime('2031-01-01T12:00:00')
  expect([lastPickableDate(), lastPickableDate({ yearsAhead: 10 })]).toEqual(['2031-12-31', '2041-12-31'])
})

it('returns the number of days in a month of this year', () => {
  vi.setSystemTime('2024-05-31T12:00:00')
  expect([0, 1, 2, 3, 10].map(getMonthDays)).toEqual([31, 29, 31, 30, 30])
})

describe('instalments', () => {
  it.each([
    [getDivideMouth, ['2024-01-31', '2024-02-29', '2024-03-31', '2024-04-30']],
    [getDivideMouth, ['2024-01-30', '2024-02-29', '2024-03-30']],
    [getDivideMouth, ['2023-12-15', '2024-01-15', '2024-02-15']],
    [getDivideSeason, ['2023-11-30', '2024-02-29', '2024-05-31']],
    [getDivideYear, ['2024-02-29', '2025-02-28', '2026-02-28']],
    [getDivideWeek, ['2023-12-28', '2024-01-04', '2024-01-11']],
  ])('%o gives %j', (divide, dates) => {
    expect(divide(dates[0]!, dates.length)).toEqual(dates)
  })
  it('always contains the start, unchanged', () => {
    for (const count of [1, 0, -2]) expect(getDivideMouth('2024-1-5', count)).toEqual(['2024-1-5'])
  })
})

import { measureApp } from './app'
import type { Figure } from './figure'
import { benchService } from './service'

const figures: Figure[] = [
  ...(await measureApp()),
  ...benchService().map(({ what, median }): Figure => ({
    what: `service: ${what}`,
    value: median,
    unit: 'ms',
    aim: 50,
  })),
]
const number = (value: number) => value.toFixed(1).padStart(9)
console.log(`\n${'what'.padEnd(56)}${'measured'.padStart(12)}${'aim'.padStart(12)}`)
for (const { what, value, unit, aim } of figures)
  console.log(
    `${what.padEnd(56)}${number(value)} ${unit}${aim ? `${number(aim)} ${unit}${value > aim ? '  over' : ''}` : ''}`,
  )

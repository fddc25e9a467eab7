import { measure } from './figures'

const number = (value: number) => value.toFixed(1).padStart(9)
const figures = await measure()
console.log(`\n${'what'.padEnd(56)}${'measured'.padStart(12)}${'aim'.padStart(12)}`)
for (const { what, value, unit, aim } of figures)
  console.log(
    `${what.padEnd(56)}${number(value)} ${unit}${aim ? `${number(aim)} ${unit}${value > aim ? '  over' : ''}` : ''}`,
  )

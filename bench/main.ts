import { measure } from './measurements'

const number = (value: number) => value.toFixed(1).padStart(9)
const measurements = await measure()
console.log(`\n${'measurement'.padEnd(56)}${'value'.padStart(12)}${'target'.padStart(12)}`)
for (const { name, value, unit, target } of measurements)
  console.log(
    `${name.padEnd(56)}${number(value)} ${unit}${target ? `${number(target)} ${unit}${value > target ? '  missed' : ''}` : ''}`,
  )

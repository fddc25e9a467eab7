import type { Shape } from './fields'
import { kinds } from './kind'
import { ledgers } from './ledgers'

/** Ends the start where a field names a kind of record or a ledger that isn't there: it would find nothing, ever. */
export function checkNames(): void {
  const isThere = (name: string, type?: string) =>
    type ? kinds.get(name)?.types?.includes(type) : kinds.has(name)
  const check = (of: string, shape: Shape) => {
    for (const [field, { names, ledger, shape: row }] of Object.entries(shape)) {
      for (const { kind, type } of names?.kinds ?? [])
        if (!isThere(kind, type))
          throw new Error(`${of}.${field} names what isn't there: ${[kind, type].filter(Boolean).join('.')}`)
      if (ledger) inLedger(ledger.name)
      if (row) check(`${of}.${field}`, row)
    }
  }
  const codes = new Map<number, string>()
  for (const { name, shape, approval, revocation } of kinds.values()) {
    check(name, shape)
    for (const code of [approval, revocation].filter(Boolean)) {
      if (codes.has(code)) throw new Error(`${codes.get(code)} and ${name} are both approved under ${code}.`)
      codes.set(code, name)
    }
  }
}

/** A ledger that nobody has declared says 0 to everybody, and a flow that its readers don't know is in no total. */
export function inLedger(name: string, flow?: number): void {
  const found = ledgers.get(name)
  if (!found) throw new Error(`There is no ledger named ${name}.`)
  if (flow !== undefined && found.flows && !found.flows.includes(flow))
    throw new Error(`The ledger ${name} knows no flow ${flow}.`)
}

import type { Shape } from './fields'
import { kinds } from './kind'
import { ledgers } from './ledgers'

/**
 * Checks the declarations of all kinds of record when the service starts. Throws an error if a field refers to an unknown
 * kind or ledger, or if two kinds share an approval code.
 */
export function checkDeclarations(): void {
  const isDeclared = (name: string, type?: string) =>
    type ? kinds.get(name)?.types?.includes(type) : kinds.has(name)
  const check = (path: string, shape: Shape) => {
    for (const [field, { reference, ledger, rowShape }] of Object.entries(shape)) {
      for (const { kind, type } of reference?.kinds ?? [])
        if (!isDeclared(kind, type))
          throw new Error(
            `${path}.${field} references an unknown kind of record: ${[kind, type].filter(Boolean).join('.')}`,
          )
      if (ledger) requireLedger(ledger.name)
      if (rowShape) check(`${path}.${field}`, rowShape)
    }
  }
  const kindsByCode = new Map<number, string>()
  for (const { name, shape, approvalCode, revocationCode } of kinds.values()) {
    check(name, shape)
    for (const code of [approvalCode, revocationCode].filter(Boolean)) {
      if (kindsByCode.has(code))
        throw new Error(`${kindsByCode.get(code)} and ${name} have the same approval code ${code}.`)
      kindsByCode.set(code, name)
    }
  }
}

/** Throws an error if no ledger has this name, or if the ledger doesn't know the posting code `flow`. */
export function requireLedger(name: string, flow?: number): void {
  const ledger = ledgers.get(name)
  if (!ledger) throw new Error(`There is no ledger named ${name}.`)
  if (flow !== undefined && ledger.flows && !ledger.flows.includes(flow))
    throw new Error(`The ledger ${name} has no flow ${flow}.`)
}

// All that a room needs of the bookkeeping core.
export { auditSetting, mayDecide, statusText, trail } from './approvals'
export { attachments } from './attachments'
export { Book, type Decision } from './book'
export { accountBook, company, user, type User } from './company'
export type { Db } from './database'
export { eraseBook, eraseCompany } from './erase'
export {
  answers,
  anything,
  code,
  date,
  money,
  price,
  quantity,
  rate,
  round,
  rows,
  text,
  type Request,
} from './fields'
export { kind, kinds, type Effect, type Kind, type Stored } from './kind'
export { balance, balances, changes, flows } from './ledger'
export { openBooks } from './open'
export { slice } from './query'
export { Refusal, refuse } from './refusal'
export { seal } from './seals'
export { everyRight, grant, operationsOf, type Rights } from './rights'
export * as sessions from './sessions'

import * as accounts from './accounts'
import * as attributes from './attributes'
import * as billEntry from './billEntry'
import * as billReview from './billReview'
import * as bills from './bills'
import * as categories from './categories'
import * as counterparties from './counterparties'
import * as feedback from './feedback'
import * as flows from './flows'
import * as help from './help'
import * as home from './home'
import * as messages from './messages'
import * as projects from './projects'
import * as session from './session'
import * as staff from './staff'
import * as uploads from './uploads'

/** Whose actions the server answers. A room exports them per service: `export const FinanceService: Actions`. */
export const rooms = [
  session,
  home,
  help,
  messages,
  feedback,
  categories,
  accounts,
  attributes,
  billEntry,
  billReview,
  bills,
  counterparties,
  flows,
  projects,
  staff,
  uploads,
]

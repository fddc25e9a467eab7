import type { Actions } from './actions'
import { shownBill } from './bills'
import { trail } from './books'
import { billSides } from './kinds/bills'
import { tellOfBill } from './messages'

// One bill: what its detail page shows, and the decisions taken there.

export const FinanceService: Actions = { ...actions('Income'), ...actions('Expenditure') }

function actions(name: keyof typeof billSides): Actions {
  const side = billSides[name]
  const { kind, module, id } = side

  return {
    [`Get${name}Info`]: (fields, { book, need, may }) => {
      need(module, 'view')
      const bill = book.get(kind, fields[id], true)
      return {
        [`${name}Info`]: {
          ...shownBill(side, bill),
          ...trail(book.approval(kind, bill.id)),
          action_list: book.actions(kind, bill, (operation) => may(module, operation)),
        },
      }
    },

    [`Audit${name}`]: (fields, { book }) =>
      tellOfBill(book, kind, book.audit(kind, fields[id], fields), fields.remark),
    [`ApplyRevoke${name}`]: (fields, { book }) => book.applyRevoke(kind, fields[id], fields),
    [`AuditRevoke${name}`]: (fields, { book }) => void book.auditRevoke(kind, fields[id], fields),
    [`${name}ChangeStatus`]: (fields, { book }) => void book.reopen(kind, fields[id]),
  }
}

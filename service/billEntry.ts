import type { Actions } from './actions'
import { refuse } from './books'
import { billSides } from './kinds/bills'
import { tellOfBill } from './messages'

// What writes income and expense bills: their entry, and their deletion, which takes back all that a save has done.

export const FinanceService: Actions = { ...actions('Income'), ...actions('Expenditure') }

function actions(name: keyof typeof billSides): Actions {
  const { kind, module, id, date } = billSides[name]
  return {
    [`Save${name}`]: (fields, { book, need }) => {
      need(module, Number(fields[id]) > 0 ? 'edit' : 'add')
      const bill = book.save(kind, { ...fields, date: fields[date] }, fields[id])
      if (!bill.date) refuse('账单日期不能为空')
      tellOfBill(book, kind, bill)
      return { id: bill.id }
    },

    [`Delete${name}`]: (fields, { book, need }) => {
      need(module, 'delete')
      book.remove(kind, fields[id])
    },
  }
}

import { counterpartyStatuses } from '../../../src/shared/counterparties'
import { projectStatuses } from '../../../src/shared/projects'
import { Book, sessions, user } from '../../core'
import type { Seeder } from '../../sampleData'
import { signIn } from '../../sampleData/signIn'
import { account } from '../../records/masterData/accounts'
import { category } from '../../records/masterData/categories'
import { counterparty } from '../../records/masterData/counterparties'
import { project } from '../../records/masterData/projects'
import { createBook } from '../../records/goods/newBook'
import { billSides } from '../../records/money/bills'
import { createCompany } from '../session/newCompany'

export const dependsOn = ['users']

type Bill = [side: keyof typeof billSides, daysBack: number, money: number, category: string, detail: string]

const shopBills: Bill[] = [
  ['income', 1, 860, '销售收入', '周末市集零售'],
  ['income', 3, 1280, '销售收入', '门店零售'],
  ['income', 9, 600, '服务收入', '花艺体验课'],
  ['expenditure', 2, 320, '办公费', '包装纸和丝带'],
  ['expenditure', 12, 2600, '房租水电', '门店租金'],
]
const movingBills: Bill[] = [
  ['expenditure', 96, 1800, '其他支出', '搬运车辆'],
  ['expenditure', 94, 650, '办公费', '新办公室标识'],
]

/**
 * Adds demo data: a second account book, a second company, and a completed project. Requires the demo data of the features
 * that the constant `dependsOn` lists above.
 */
export const seedDemo: Seeder = ({ administrator, daysAgo, pastTime, bookOn }) => {
  const { company } = administrator
  const addBills = (book: Book, bills: Bill[], extraFields: object = {}) => {
    const paytype_id = book.first(account)!.id
    const sponsor_id = book.first(category, { category_type: 'sponsor' })!.id
    for (const [side, daysBack, money, category_name, detail] of bills) {
      const { kind } = billSides[side]
      const category_id = book.first(category, { category_name })!.id
      const bookOnDay = new Book(book.db, book.id, { ...book.actor, now: pastTime(daysBack, '17:30:00') })
      bookOnDay.save(kind, {
        date: daysAgo(daysBack),
        money,
        category_id,
        paytype_id,
        sponsor_id,
        detail,
        ...extraFields,
      })
    }
  }

  const companyThen = new Book(company.db, company.id, { ...company.actor, now: `${daysAgo(30)} 09:00:00` })
  const shop = createBook(companyThen, '城西门店', '零售和体验课')
  const payee = shop.save(counterparty, { customer_name: '散客', status: counterpartyStatuses.active })
  addBills(shop, shopBills, { payee_id: payee.id })
  const clerk = company.first(user, { user_name: signIn.clerk.name })!
  const rights = { ...clerk.rights, [shop.id]: clerk.rights[administrator.user.book_id]! }
  company.patch(user, clerk.id, { rights })

  const mainBook = bookOn(daysAgo(100))
  const movingProject = mainBook.save(project, {
    project_name: '办公室搬迁',
    status: projectStatuses.completed,
    end_date: daysAgo(90),
  })
  addBills(mainBook, movingBills, { project_id: movingProject.id })

  const { name: user_name, password } = signIn.second
  const second = createCompany(
    company.db,
    {
      company_name: '青禾花艺工作室',
      user_name,
      real_name: '林青',
      password: sessions.digest(password),
    },
    `${daysAgo(20)} 09:00:00`,
  )
  addBills(new Book(company.db, second.user.book_id, second.company.actor), shopBills.slice(1, 4))
}

import { expect, test } from 'vitest'
import { Book } from '../../books'
import { dice } from '../../books/agreement.testing'
import { product } from '../../records/goods/products'
import { tradeSides } from '../../records/deals/sides'
import { closeDeal } from './closing'
import { openShop } from './shop.testing'

test('a product costs what was last paid for it, or typed since, whatever comes late or is taken back', () => {
  for (let seed = 1; seed <= 12; seed++) {
    const { upTo, one } = dice(seed)
    const { buy, stock, book, pot, line, db } = openShop()
    let typed = { price: 6, time: '' }
    let bought: { id: number; date: string; time: string; price: number }[] = []
    for (let hour = 0; hour < 25; hour++) {
      const now = `2026-03-${16 + Math.floor(hour / 8)} 1${hour % 8}:00:00`
      const at = new Book(db, book.id, { ...book.actor, now })
      const price = Math.round(100 * (7 + upTo(90)) + hour) / 100
      const gone = one(bought)
      const step = upTo(4)
      if (step < 2) {
        const date = `2026-03-${11 + upTo(9)}`
        const id = buy(1, { date, product_data: [line(1, { purchase_price: price })] })
        closeDeal({ book: at }, tradeSides.purchase, { purchaseId: `${id}` })
        bought.push({ id, date, time: now, price })
      } else if (gone && step === 2) {
        stock('RevokePurchase', { purchaseId: gone.id })
        bought = bought.filter((each) => each !== gone)
      } else {
        at.save(product, { purchase_price: price }, pot)
        typed = { price, time: now }
      }
      const since = bought.filter(({ date, time }) => time > typed.time && date >= typed.time.slice(0, 10))
      const last = since.toSorted((a, b) => a.date.localeCompare(b.date) || a.id - b.id).at(-1)
      expect(book.get(product, pot).purchase_price, `seed ${seed}`).toBe(last?.price ?? typed.price)
    }
  }
})

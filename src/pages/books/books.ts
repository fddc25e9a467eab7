import { same } from '@/common/numbers'
import { switchBook } from '@/common/sessionRefresh'
import { getBookId } from '@/common/session'
import { toastDone } from '@/shell/messages'
import { closeDone, useLater } from '@/shell/pages'

/** An account book, as lists show it. */
export interface Book {
  book_id: number
  book_name: string
}

/** Goes on in another book, and back to where the user came from. */
export function useSwitchBook() {
  const later = useLater()
  return async ({ book_id }: Book) => {
    if (same(book_id, getBookId())) return toastDone('当前已为该账本', 1000)
    if (!(await switchBook(book_id))) return
    toastDone('切换成功', 1000)
    later(1000, () => closeDone())
  }
}

import { isSameValue } from '@/common/numbers'
import { switchBook } from '@/common/replaceSession'
import { getBookId } from '@/common/session'
import { toastSuccess } from '@/shell/messages'
import { autoClosePage, useTimeout } from '@/shell/pages'

/** An account book in a list. */
export interface Book {
  book_id: number
  book_name: string
}

/**
 * Returns a function `(book)` that switches to an account book and closes the page. If the book is already open, it only
 * shows a message.
 */
export function useSwitchBook() {
  const later = useTimeout()
  return async ({ book_id }: Book) => {
    if (isSameValue(book_id, getBookId())) return toastSuccess('当前已为该账本', { ms: 1000 })
    if (!(await switchBook(book_id))) return
    toastSuccess('切换成功', { ms: 1000 })
    later(1000, () => autoClosePage())
  }
}

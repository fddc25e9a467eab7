import { computed, reactive, ref } from 'vue'

type Code = number | string

/** An account book, and whether the account may use it. */
export interface BookChoice {
  book_id: Code
  book_name: string
  is_checked: Code
}

/** Something that is set for each account book: fetched once, and saved when its book is left. */
interface ByBook<List> {
  fetch: (book: Code) => Promise<List | undefined>
  save: (book: Code, list: List) => unknown
}

/**
 * What stands on the screen always belongs to the book that is named there, in whatever order replies come; what was
 * changed for a book stays as long as the page.
 */
export function useByBook<List extends object>({ fetch, save }: ByBook<List>) {
  const lists = reactive(new Map<string, List>()) as Map<string, List>
  const book = ref<BookChoice>()
  const id = computed(() => String(book.value?.book_id ?? ''))
  const failed = ref(false)
  const list = computed(() => lists.get(id.value))

  async function show(next: BookChoice) {
    book.value = next
    const key = String(next.book_id)
    failed.value = false
    if (lists.has(key)) return
    const fetched = await fetch(next.book_id)
    if (fetched && !lists.has(key)) lists.set(key, fetched)
    if (!fetched && id.value === key) failed.value = true
  }
  /**
   * After the choice of books was saved: one that was left out for a while has lost what the service kept for it, and gets
   * again what still stands here.
   */
  const out = new Set<string>()
  async function choose(books: BookChoice[]) {
    const chosen = new Set(books.map(({ book_id }) => String(book_id)))
    for (const [key, list] of lists)
      if (!chosen.has(key)) out.add(key)
      else if (out.delete(key)) await save(key, list)
  }
  /** Saves what stands there. */
  const leave = () => (list.value && book.value ? save(book.value.book_id, list.value) : undefined)
  return reactive({
    book,
    list,
    failed,
    show,
    leave,
    choose,
    put: (next: List) => void lists.set(id.value, next),
    /** To another book, or again to the one that couldn't be read. */
    switchTo(next: BookChoice) {
      if (String(next.book_id) === id.value && list.value) return
      void leave()
      void show(next)
    },
  })
}

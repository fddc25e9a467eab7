import { computed, reactive, ref } from 'vue'

type Code = number | string

/** An account book with a checkbox, which is checked if the user can open the book. */
export interface BookOption {
  book_id: Code
  book_name: string
  is_checked: Code
}

interface Options<Value> {
  /** Loads the value of a book. Returns undefined if that fails. */
  load: (book_id: Code) => Promise<Value | undefined>
  save: (book_id: Code, value: Value) => unknown
}

/**
 * Loads and saves a value that exists for each account book, such as the rights of a user. Returns a reactive object:
 * - `book`: the selected book.
 * - `value`: the value of the selected book, undefined until it is loaded.
 * - `hasFailed`: whether the value of the selected book couldn't be loaded.
 * - `show(book)`: selects a book and loads its value, without saving anything.
 * - `switchTo(book)`: saves the value of the selected book and shows another book at once, even if saving fails.
 * - `setValue(value)`: replaces the value of the selected book, without saving it.
 * - `saveCurrent()`: saves the value of the selected book. Returns the result of `save`, or undefined without a value.
 */
export function useValuePerBook<Value extends object>({ load, save }: Options<Value>) {
  const values = reactive(new Map<string, Value>()) as Map<string, Value>
  const book = ref<BookOption>()
  const id = computed(() => String(book.value?.book_id ?? ''))
  const hasFailed = ref(false)
  const value = computed(() => values.get(id.value))

  /** Selects a book and loads its value, without saving the current one. */
  async function show(next: BookOption) {
    book.value = next
    const key = String(next.book_id)
    hasFailed.value = false
    if (values.has(key)) return
    const loaded = await load(next.book_id)
    if (loaded && !values.has(key)) values.set(key, loaded)
    if (!loaded && id.value === key) hasFailed.value = true
  }
  const saveCurrent = () => (value.value && book.value ? save(book.value.book_id, value.value) : undefined)
  return reactive({
    book,
    /** The value of the selected book. Undefined while it is loading. */
    value,
    hasFailed,
    show,
    saveCurrent,
    /** Replaces the value of the selected book. */
    setValue: (next: Value) => void values.set(id.value, next),
    /** Saves the current value and selects another book. For the selected book, loads its value again if that has failed. */
    switchTo(next: BookOption) {
      if (String(next.book_id) === id.value && value.value) return
      void saveCurrent()
      void show(next)
    },
  })
}

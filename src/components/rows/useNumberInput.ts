import { type Ref, computed, reactive, ref } from 'vue'
import { formatPrice } from '@/common/numbers'
import { type NumberLimits, maxNumberText, normalizeNumber, limitTypedNumber } from './numberText'

type NumberOrText = string | number
const isEqual = (a: NumberOrText, b: NumberOrText) =>
  a === '' || b === '' ? a === b : Number(a) === Number(b)

/**
 * Connects a number input to `number`. Returns the `text` to show, and handlers for the events of the input.
 * - `number` changes while the user types. For the text `12.`, it is `12`.
 * - `text` shows a long price rounded. `number` keeps all its decimals.
 * - `handleInput` is for the events `input` and `compositionend`, `handleFocus` for `focus`, `handleBlur` for `blur`.
 */
export function useNumberInput(number: Ref<NumberOrText>, limits: () => NumberLimits) {
  const typed = ref<{ text: string; number: NumberOrText }>()
  const shownText = computed(() => {
    const now = number.value ?? ''
    return String(typed.value && isEqual(typed.value.number, now) ? typed.value.text : formatPrice(now))
  })

  /** Sets the text, and returns it as filtered. */
  function setText(entered: string) {
    if (entered === shownText.value) return entered
    const text = limitTypedNumber(entered, limits())
    const normalized = normalizeNumber(text, limits())
    typed.value = { text, number: normalized }
    number.value = normalized
    return text
  }
  /**
   * Reads the text of the input element and keeps the caret behind the typed character. If the number was cut to its
   * maximum, the caret goes to the end: otherwise the next digit would land inside the number and change it.
   */
  function readInput(input: HTMLInputElement) {
    const { value, selectionEnd } = input
    const text = setText(value)
    if (value === text) return
    const typedBeforeCaret = value.slice(0, selectionEnd ?? value.length)
    const textBeforeCaret = limitTypedNumber(typedBeforeCaret, { digits: limits().digits })
    const isCutToMaximum = text === maxNumberText(limits())
    const caret = isCutToMaximum ? text.length : textBeforeCaret.length
    input.value = text
    input.setSelectionRange(caret, caret)
  }
  /** Handler for the events `input` and `compositionend`. */
  const handleInput = (event: Event) =>
    (event as InputEvent).isComposing || readInput(event.target as HTMLInputElement)

  function handleFocus() {
    if (isEqual(number.value ?? '', 0)) typed.value = { text: '', number: number.value }
  }
  /** A number that the user has typed isn't rounded. */
  const handleBlur = () =>
    (typed.value = typed.value?.text ? { text: String(number.value), number: number.value } : undefined)
  return reactive({
    text: shownText,
    setText,
    readInput,
    handleInput,
    handleFocus,
    handleBlur,
  })
}

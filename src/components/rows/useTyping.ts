import { type Ref, computed, reactive, ref } from 'vue'
import { formatPrice } from '@/common/numbers'
import { type Bounds, greatest, tidyNumber, typing } from './typed'

type Figure = string | number
const equal = (a: Figure, b: Figure) => (a === '' || b === '' ? a === b : Number(a) === Number(b))

/**
 * A box in which a number is typed. The box keeps the text on its way, such as `12.` or `-5`, until it is left; the number
 * is in order at any moment. A 0 makes room for what is typed, and comes back when nothing is. A price without an end is
 * shown in short, and stays whole until another one is typed.
 */
export function useTyping(number: Ref<Figure>, bounds: () => Bounds) {
  const typed = ref<{ text: string; as: Figure }>()
  const text = computed(() => {
    const now = number.value ?? ''
    return String(typed.value && equal(typed.value.as, now) ? typed.value.text : formatPrice(now))
  })

  /** Takes over what somebody has typed or pasted, and tells what of it may stand. */
  function type(entered: string) {
    if (entered === text.value) return entered
    const fitting = typing(entered, bounds())
    const as = tidyNumber(fitting, bounds())
    typed.value = { text: fitting, as }
    number.value = as
    return fitting
  }
  /**
   * Reads what stands in the box. The caret stays behind what was typed; at the greatest number it goes to the end, or the
   * next figure would land inside that and make it another one.
   */
  function read(box: HTMLInputElement) {
    const { value, selectionEnd } = box
    const fitting = type(value)
    if (value === fitting) return
    const before = typing(value.slice(0, selectionEnd ?? value.length), { digits: bounds().digits })
    const caret = fitting === greatest(bounds()) ? fitting.length : before.length
    box.value = fitting
    box.setSelectionRange(caret, caret)
  }
  /** For the box's `input` and `compositionend`. */
  const listen = (event: Event) => (event as InputEvent).isComposing || read(event.target as HTMLInputElement)

  function enter() {
    if (equal(number.value ?? '', 0)) typed.value = { text: '', as: number.value }
  }
  /** What somebody has typed here stays as he knows it. */
  const leave = () =>
    (typed.value = typed.value?.text ? { text: String(number.value), as: number.value } : undefined)
  return reactive({ text, type, read, listen, enter, leave })
}

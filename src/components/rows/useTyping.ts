import { type Ref, computed, reactive, ref } from 'vue'
import { type Bounds, tidyNumber, typing } from './typed'

type Figure = string | number
const equal = (a: Figure, b: Figure) => (a === '' || b === '' ? a === b : Number(a) === Number(b))

/**
 * A box in which a number is typed. The box keeps the text on its way, such as `12.` or `-5`, until it is left; the number
 * is in order at any moment. A 0 makes room for what is typed, and comes back when nothing is.
 */
export function useTyping(number: Ref<Figure>, bounds: () => Bounds) {
  const typed = ref<{ text: string; as: Figure }>()
  const text = computed(() => {
    const now = number.value ?? ''
    return String(typed.value && equal(typed.value.as, now) ? typed.value.text : now)
  })
  /** What stands in the box once somebody has typed or pasted this. */
  const fit = (entered: string) => (entered === text.value ? entered : typing(entered, bounds()))

  function type(entered: string) {
    if (entered === text.value) return
    const fitting = typing(entered, bounds())
    const as = tidyNumber(fitting, bounds())
    typed.value = { text: fitting, as }
    number.value = as
  }
  /** Takes over what was typed into a plain box, whose caret stays where it was. */
  function read(box: HTMLInputElement) {
    const fitting = fit(box.value)
    type(fitting)
    if (box.value === fitting) return
    const behind = box.value.length - (box.selectionEnd ?? box.value.length)
    box.value = fitting
    const caret = Math.max(0, fitting.length - behind)
    box.setSelectionRange(caret, caret)
  }
  function enter() {
    if (equal(number.value ?? '', 0)) typed.value = { text: '', as: number.value }
  }
  const leave = () => (typed.value = undefined)
  return reactive({ text, fit, type, read, enter, leave })
}

import { topBackdrop, topDialog } from './layers'

const controlRoles = ['button', 'link', 'tab', 'switch', 'radio', 'checkbox', 'option', 'menuitem'].map(
  (role) => `[role=${role}]`,
)

/**
 * Makes the app usable by keyboard: Enter presses the focused control, Tab stays inside an open dialog, and Escape closes
 * the dialog. Call it once, when the app starts.
 */
export function enableKeyboardControl() {
  // Enter and Space also press controls that aren't native buttons or links.
  addEventListener('keydown', (event) => {
    const control = event.target as HTMLElement
    if (event.key !== 'Enter' && event.key !== ' ') return
    const needsClick = control.matches(`[tabindex]:is(${controlRoles}):not(button, a)`)
    if (!needsClick) return
    event.preventDefault()
    control.click()
  })
  addEventListener(
    'keydown',
    ({ key, altKey, target }) => {
      const isInInput = (target as Element).matches('input, textarea')
      const isTyping = isInInput && !altKey && !/^(Tab|Escape)$/.test(key)
      setFocusRingVisible(!isTyping)
    },
    true,
  )
  addEventListener('keydown', ignoreRepeatedEnter, true)
  addEventListener('pointerdown', () => setFocusRingVisible(false), true)
  addEventListener('keydown', navigateLayer, true)
}

/** Ignores an Enter that is held down: it would also confirm the dialog that it has just opened. */
function ignoreRepeatedEnter(event: KeyboardEvent) {
  if (!event.repeat || event.key !== 'Enter' || (event.target as Element).matches('textarea')) return
  event.preventDefault()
  event.stopPropagation()
}

/** Shows the focus ring to users who navigate by keyboard, and hides it when they tap or type into an input. */
const setFocusRingVisible = (isVisible: boolean) =>
  document.documentElement.toggleAttribute('data-no-ring', !isVisible)

const pickerItem = '.van-picker-column__item'
/** What the Tab key stops at. A picker column is one stop, at its selected item. */
const tabStopSelector = `a, button, input, textarea, [tabindex="0"]:not(${pickerItem}), ${pickerItem}--selected`
const siblingByArrow: Record<string, 'previousElementSibling' | 'nextElementSibling'> = {
  ArrowUp: 'previousElementSibling',
  ArrowDown: 'nextElementSibling',
}

/** Returns the next or the previous tab stop of the topmost dialog. After the last one comes the first. */
function nextTabStop(control: HTMLElement, { isBackwards }: { isBackwards: boolean }) {
  const stops = [...(topDialog()?.querySelectorAll<HTMLElement>(tabStopSelector) ?? [])].filter(
    (stop) => stop.tabIndex >= 0 && stop.getClientRects().length && !stop.matches(':disabled'),
  )
  const index = stops.indexOf(control)
  if (isBackwards) return stops.at(Math.max(index, 0) - 1) // -1 is the last one
  return stops.at((index + 1) % stops.length)
}

/**
 * Handles keys while a layer is open: Tab stays inside (focus trap), the arrow keys move in a picker column or a menu, and
 * Escape closes the layer as Back does.
 */
function navigateLayer(event: KeyboardEvent) {
  if (event.isComposing || !topBackdrop()) return
  const { key, shiftKey } = event
  const focused = document.activeElement as HTMLElement
  const movesByArrow = focused.matches(`${pickerItem}, [role=menuitem]`)
  const sibling = movesByArrow && siblingByArrow[key]
  let next: HTMLElement | null | undefined
  if (key === 'Tab') next = nextTabStop(focused, { isBackwards: shiftKey })
  else if (sibling) next = focused[sibling] as HTMLElement | null
  if (!next && key !== 'Escape') return

  event.preventDefault()
  event.stopPropagation()
  if (!next) return history.back()
  const isPickerItem = next.matches(pickerItem) // scrolling to it would shift the column, and show another item as selected
  next.focus({ preventScroll: isPickerItem })
  if (isPickerItem && sibling) next.click() // selects the item
}

/** Converts full-width digits and signs, as Chinese keyboards write them, to half-width ones: "１２。５" becomes "12.5". */
export const toHalfWidth = (text: string) => text.normalize('NFKC').replaceAll('。', '.')

/**
 * Converts full-width digits ("１２") to normal ones ("12") while the user types a number. Call it once, when the app starts.
 */
export function acceptFullWidthDigits() {
  const numberInputs = '[inputmode=decimal], [inputmode=numeric], [type=tel]'
  const convert = (event: Event) => {
    const input = event.target as HTMLInputElement
    if ((event as InputEvent).isComposing || !input.matches(numberInputs)) return
    const value = toHalfWidth(input.value)
    if (value === input.value) return
    const { selectionStart, selectionEnd } = input
    input.value = value
    input.setSelectionRange(selectionStart, selectionEnd)
  }
  addEventListener('input', convert, true)
}

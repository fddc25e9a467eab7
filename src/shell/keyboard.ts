import { topLayer, topPanel } from './layers'

const controls = ['button', 'link', 'tab', 'switch', 'radio', 'checkbox', 'option', 'menuitem'].map(
  (role) => `[role=${role}]`,
)

/** Lets Enter and the space bar press what a finger taps, also where it is no button of the browser's own. */
export function pressByKeyboard() {
  addEventListener('keydown', (event) => {
    const control = event.target as HTMLElement
    if (event.key !== 'Enter' && event.key !== ' ') return
    if (!control.matches(`[tabindex]:is(${controls}):not(button, a)`)) return
    event.preventDefault()
    control.click()
  })
  addEventListener(
    'keydown',
    ({ key, altKey, target }) => {
      const types = (target as Element).matches('input, textarea') && !altKey && !/^(Tab|Escape)$/.test(key)
      showRing(!types)
    },
    true,
  )
  addEventListener('keydown', pressOnce, true)
  addEventListener('pointerdown', () => showRing(false), true)
  addEventListener('keydown', moveInLayer, true)
}

/** Enter that is held down would also answer the question that it has opened, before anybody could read it. */
function pressOnce(event: KeyboardEvent) {
  if (!event.repeat || event.key !== 'Enter' || (event.target as Element).matches('textarea')) return
  event.preventDefault()
  event.stopPropagation()
}

/** A ring tells those who move by keyboard where the focus goes; not those who tap, nor who types into a box on a phone. */
const showRing = (shows: boolean) => document.documentElement.toggleAttribute('data-no-ring', !shows)

const wheelItem = '.van-picker-column__item'
/** Where Tab stops: of a wheel at what is chosen alone. */
const stops = `a, button, input, textarea, [tabindex="0"]:not(${wheelItem}), ${wheelItem}--selected`
const arrows: Record<string, 'previousElementSibling' | 'nextElementSibling'> = {
  ArrowUp: 'previousElementSibling',
  ArrowDown: 'nextElementSibling',
}

function stopAfter(control: HTMLElement, back: boolean) {
  const all = [...(topPanel()?.querySelectorAll<HTMLElement>(stops) ?? [])].filter(
    (stop) => stop.tabIndex >= 0 && stop.getClientRects().length && !stop.matches(':disabled'),
  )
  const at = all.indexOf(control)
  return all.at(back ? Math.max(at, 0) - 1 : (at + 1) % all.length)
}

/** In what lies over a page Tab goes round, arrows turn a wheel or go through a menu, and Escape closes it as Back does. */
function moveInLayer(event: KeyboardEvent) {
  if (event.isComposing || !topLayer()) return
  const { key, shiftKey } = event
  const now = document.activeElement as HTMLElement
  const arrow = now.matches(`${wheelItem}, [role=menuitem]`) && arrows[key]
  const next = key === 'Tab' ? stopAfter(now, shiftKey) : arrow ? (now[arrow] as HTMLElement | null) : null
  if (!next && key !== 'Escape') return
  event.preventDefault()
  event.stopPropagation()
  if (!next) return history.back()
  const inWheel = next.matches(wheelItem) // it would be shifted, and show another choice
  next.focus({ preventScroll: inWheel })
  if (inWheel && arrow) next.click()
}

/** Full-width figures, as a Chinese keyboard writes them, in plain ones: １２。５ is 12.5. */
export const plainFigures = (text: string) => text.normalize('NFKC').replaceAll('。', '.')

/** Lets every box that asks for figures take full-width ones: whatever reads it finds plain ones there. */
export function takeWideFigures() {
  const figures = '[inputmode=decimal], [inputmode=numeric], [type=tel]'
  const write = (event: Event) => {
    const box = event.target as HTMLInputElement
    if ((event as InputEvent).isComposing || !box.matches(figures)) return
    const plain = plainFigures(box.value)
    if (plain === box.value) return
    const { selectionStart, selectionEnd } = box
    box.value = plain
    box.setSelectionRange(selectionStart, selectionEnd)
  }
  addEventListener('input', write, true)
}

const controls = ['button', 'link', 'tab', 'switch', 'radio', 'checkbox', 'option'].map(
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

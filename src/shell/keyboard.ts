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

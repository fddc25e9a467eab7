/** Sends touch events for the mouse, too, since some controls only handle touch. Call it once, when the app starts. */
export function emulateTouch() {
  let dragged: Element | null = null
  // On a machine with a touch screen, the browser itself sends touch events for a pen.
  const emulatedTypes = 'ontouchstart' in window ? ['mouse'] : ['mouse', 'pen']
  const send = (type: string, target: Element, { clientX, clientY }: PointerEvent) => {
    const touch = { identifier: 0, target, clientX, clientY }
    const touches = type === 'touchend' ? [] : [touch]
    const event = new Event(type, { bubbles: true, cancelable: true })
    target.dispatchEvent(Object.assign(event, { touches, targetTouches: touches, changedTouches: [touch] }))
  }
  const release = (event: PointerEvent) => {
    if (dragged) send('touchend', dragged, event)
    dragged = null
  }
  addEventListener('pointerdown', (event) => {
    if (!emulatedTypes.includes(event.pointerType) || event.button) return
    const target = event.target as Element
    send('touchstart', target, event)
    dragged = target.closest('.van-picker, .van-image-preview') && target
  })
  addEventListener('pointermove', (event) => dragged && send('touchmove', dragged, event))
  addEventListener('pointerup', release)
  addEventListener('pointercancel', release)
}

/** Sends touch events for the mouse, too, since some controls only handle touch. Call it once, when the app starts. */
export function emulateTouch() {
  /** The element that the mouse drags. Only pickers and picture previews need the movements. */
  let draggedElement: Element | null = null
  // On a machine with a touch screen, the browser itself sends touch events for a pen.
  const emulatedTypes = 'ontouchstart' in window ? ['mouse'] : ['mouse', 'pen']
  const send = (type: string, target: Element, { clientX, clientY }: PointerEvent) => {
    const touch = { identifier: 0, target, clientX, clientY }
    const touches = type === 'touchend' ? [] : [touch]
    const event = new Event(type, { bubbles: true, cancelable: true })
    target.dispatchEvent(Object.assign(event, { touches, targetTouches: touches, changedTouches: [touch] }))
  }
  const release = (event: PointerEvent) => {
    if (draggedElement) send('touchend', draggedElement, event)
    draggedElement = null
  }
  addEventListener('pointerdown', (event) => {
    const isMainButton = event.button === 0
    if (!emulatedTypes.includes(event.pointerType) || !isMainButton) return
    const target = event.target as Element
    send('touchstart', target, event)
    draggedElement = target.closest('.van-picker, .van-image-preview') && target
  })
  addEventListener('pointermove', (event) => draggedElement && send('touchmove', draggedElement, event))
  addEventListener('pointerup', release)
  addEventListener('pointercancel', release)
  // iPhones show that a button is pressed (`:active`) only where a listener waits for touches.
  addEventListener('touchstart', () => {}, { passive: true })
}

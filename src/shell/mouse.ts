/**
 * Some controls listen to fingers alone. For these a mouse passes for one, also on a machine that has a touch screen besides:
 * it presses them anywhere, and drags wheels and pictures. Everywhere else it marks text.
 */
export function touchByMouse() {
  let dragged: Element | null = null
  // A pen brings touches of its own where there is a touch screen.
  const silent = 'ontouchstart' in window ? ['mouse'] : ['mouse', 'pen']
  const pass = (type: string, on: Element, { clientX, clientY }: PointerEvent) => {
    const finger = { identifier: 0, target: on, clientX, clientY }
    const touches = type === 'touchend' ? [] : [finger]
    const event = new Event(type, { bubbles: true, cancelable: true })
    on.dispatchEvent(Object.assign(event, { touches, targetTouches: touches, changedTouches: [finger] }))
  }
  const release = (event: PointerEvent) => {
    if (dragged) pass('touchend', dragged, event)
    dragged = null
  }
  addEventListener('pointerdown', (event) => {
    if (!silent.includes(event.pointerType) || event.button) return
    const on = event.target as Element
    pass('touchstart', on, event)
    dragged = on.closest('.van-picker, .van-image-preview') && on
  })
  addEventListener('pointermove', (event) => dragged && pass('touchmove', dragged, event))
  addEventListener('pointerup', release)
  addEventListener('pointercancel', release)
}

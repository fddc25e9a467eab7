// Layers over a page: panels, lists of options, menus, dialogs, the number pad. A layer is found by its backdrop, the element
// that takes the taps beside its content. Layers that don't come from Vant mark their backdrop with `data-mask`.

const backdropSelector = '.van-overlay, .van-popover, [data-mask]'

/** Returns the backdrops of the open layers, the topmost last. A layer that is fading out doesn't count. */
const openBackdrops = () =>
  [...document.querySelectorAll<HTMLElement>(backdropSelector)].filter(
    (backdrop) => backdrop.getClientRects().length && !backdrop.matches('[class*=-leave-active]'),
  )

/** Returns the backdrop of the topmost layer. */
export const topBackdrop = () => openBackdrops().at(-1)

/** Returns the dialog of a layer. The number pad has none, since the focus stays in the input that it types into. */
const dialogOf = (backdrop: HTMLElement) =>
  backdrop.matches('.van-overlay')
    ? (backdrop.nextElementSibling as HTMLElement | null)
    : (backdrop.closest<HTMLElement>('[role=dialog]') ?? backdrop.querySelector<HTMLElement>('[role=dialog]'))
export const topDialog = () => openBackdrops().map(dialogOf).findLast(Boolean)

/** Closes the topmost dialog, panel or menu. Returns false if none is open. */
export function closeTopLayer() {
  const backdrop = topBackdrop()
  // A popover has no backdrop of its own: it closes at a touch anywhere outside.
  if (backdrop?.matches('.van-popover'))
    document.body.dispatchEvent(new Event('touchstart', { bubbles: true }))
  else backdrop?.click()
  return !!backdrop
}

/**
 * Returns a click handler for the backdrop of a layer that closes with Back but not with a tap beside it: `const back =
 * closeOnBackOnly(close)`, then `@click.self="back"`. Back clicks the backdrop by script (`closeTopLayer`), and the handler
 * ignores clicks by the user.
 */
export const closeOnBackOnly = (close: () => unknown) => (event: Event) => void (event.isTrusted || close())

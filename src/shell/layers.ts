// What lies over a page: panels, lists of options, menus, dialogs, the number keys. Whatever is none of the component
// library's marks the element that a tap beside it falls on with `data-mask`.

const masks = '.van-overlay, .van-popover, [data-mask]'

/** Those that are open, the topmost last. One that is fading away already is not. */
const openLayers = () =>
  [...document.querySelectorAll<HTMLElement>(masks)].filter(
    (mask) => mask.getClientRects().length && !mask.matches('[class*=-leave-active]'),
  )

/** The topmost layer, by what a tap beside it falls on. */
export const topLayer = () => openLayers().at(-1)

/** What a layer holds to be read and used. Number keys are none: the box that they write into keeps the focus. */
const panelOf = (mask: HTMLElement) =>
  mask.matches('.van-overlay')
    ? (mask.nextElementSibling as HTMLElement | null)
    : (mask.closest<HTMLElement>('[role=dialog]') ?? mask.querySelector<HTMLElement>('[role=dialog]'))
export const topPanel = () => openLayers().map(panelOf).findLast(Boolean)

/** Closes the topmost layer the way a tap beside it would; false when there is none. */
export function closeLayer() {
  const mask = topLayer()
  // A menu at its button has nothing beside it, and listens to the whole screen.
  if (mask?.matches('.van-popover')) document.body.dispatchEvent(new Event('touchstart', { bubbles: true }))
  else mask?.click()
  return !!mask
}

/**
 * For the mask of a layer that Back closes, and a tap beside it does not: `@click.self="back"`. Back comes as a click
 * that nobody made.
 */
export const closedByBack = (close: () => unknown) => (event: Event) => void (event.isTrusted || close())

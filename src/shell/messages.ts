import { showConfirmDialog, showDialog, showSuccessToast, showToast } from 'vant'
import 'vant/es/dialog/style'
import 'vant/es/toast/style'
import { computed, hasInjectionContext, inject, shallowRef } from 'vue'
import { pageKey, type Page, topPage } from './pages'

/** Makes screen readers read a toast out when it appears. */
const alertRole = { role: 'alert', tabindex: -1 }

/** Shows a message near the bottom of the screen for `ms` milliseconds, or for as long as it takes to read. */
export function toast(text: unknown, { ms = 2000 } = {}) {
  const message = String(text ?? '')
  // Keeps the message above the keyboard and the footer of the page. The style of toasts uses this variable.
  const keyboardHeight = innerHeight - (window.visualViewport?.height ?? innerHeight)
  const footerHeight = document.getElementById(`foot-${topPage()?.id}`)?.offsetHeight ?? 0
  document.documentElement.style.setProperty('--keyboard', `${Math.max(keyboardHeight, footerHeight)}px`)
  showToast({
    ...alertRole,
    message,
    duration: Math.max(ms, 100 * message.length),
    position: 'bottom',
    wordBreak: 'break-word',
    teleport: '#app',
  })
}

/** Shows a toast with a tick, for something that has succeeded. */
export const toastSuccess = (text: string, { ms = 2000 }: { ms?: number } = {}) =>
  void showSuccessToast({ ...alertRole, message: text, duration: ms })

interface ConfirmOptions {
  title?: string
  /** Label of the button that confirms. */
  yes?: string
  /** Label of the button that cancels. */
  no?: string
  /** Colours the confirming button as a warning, for steps that can't be undone. */
  danger?: boolean
}

/** Gives a dialog a label for screen readers. Vant's own `aria-labelledby` points to an element that doesn't exist. */
const dialogLabel = (label: string) => ({ 'aria-label': label, 'aria-labelledby': undefined })

/**
 * Asks the user to confirm a step. Resolves with true if the user agrees, else with false.
 * - `yes` and `no` are the labels of the buttons.
 * - `danger` shows the `yes` button in a warning colour.
 */
export const confirm = (text: string, { title, yes = '确定', no = '取消', danger }: ConfirmOptions = {}) =>
  showConfirmDialog({
    ...dialogLabel(title || text),
    title,
    message: text,
    confirmButtonText: yes,
    cancelButtonText: no,
    confirmButtonColor: danger ? 'var(--danger)' : undefined,
  }).then(
    () => true,
    () => false,
  )

/** Shows a message in a dialog with a single button. Resolves when the user has closed it. */
export const showAlert = (
  text: string,
  { title, button = '确定' }: { title?: string; button?: string } = {},
) => showDialog({ ...dialogLabel(title || text), title, message: text, confirmButtonText: button })

// The loading overlay. It blocks only the page for which it was shown: a user who goes back doesn't wait for what that page
// has requested. Several callers may show it at once; it stays until the last of them has hidden it.

const overlays = shallowRef<{ text: string; page?: Page; onBack?: () => void }[]>([])
const overlaysOnTop = computed(() => overlays.value.filter(({ page }) => page === topPage()))
/** The overlay that the page in front shows now. */
export const currentOverlay = computed(() => overlaysOnTop.value.at(-1))
/** Handles Back while the page in front waits: runs the `onBack` of its overlays. */
export const cancelWaiting = () => overlaysOnTop.value.forEach((one) => one.onBack?.())

export const defaultOverlayText = '加载中...'

/**
 * Shows the loading overlay, and returns a function that hides the overlay.
 * - `onBack`: runs if the user presses Back. The page and the overlay stay open. Without `onBack`, Back closes the page.
 */
export function showOverlay(text = defaultOverlayText, onBack?: () => void) {
  const page = (hasInjectionContext() && inject(pageKey, undefined)) || topPage()
  const mine = { text, page, onBack }
  overlays.value = [...overlays.value, mine]
  return () => {
    overlays.value = overlays.value.filter((one) => one !== mine)
  }
}

/**
 * Shows the loading overlay until a promise settles, and returns the promise's value. Returns undefined if the user presses
 * Back or leaves the page meanwhile.
 */
export async function waitWithOverlay<T>(promise: Promise<T>): Promise<T | undefined> {
  const page = topPage()
  let cancel = () => {}
  const cancelled = new Promise<undefined>((done) => (cancel = () => done(undefined)))
  const value = await Promise.race([promise, cancelled]).finally(showOverlay(defaultOverlayText, cancel))
  if (page === topPage()) return value
}

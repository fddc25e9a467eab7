import { showConfirmDialog, showDialog, showSuccessToast, showToast } from 'vant'
import 'vant/es/dialog/style'
import 'vant/es/toast/style'
import { computed, hasInjectionContext, inject, shallowRef } from 'vue'
import { PAGE, type Page, topPage } from './pages'

/** Read aloud as it appears. */
const aloud = { role: 'alert', tabindex: -1 }

/**
 * A short text that goes by itself. It stands low on the screen, above the keyboard or the buttons at the page's foot:
 * never over a box.
 */
export function toast(text: unknown, ms = 2000) {
  const keyboard = innerHeight - (window.visualViewport?.height ?? innerHeight)
  const foot = document.getElementById(`foot-${topPage()?.id}`)?.offsetHeight ?? 0
  document.documentElement.style.setProperty('--keyboard', `${Math.max(keyboard, foot)}px`)
  const message = String(text ?? '')
  showToast({
    ...aloud,
    message,
    duration: ms,
    position: 'bottom',
    wordBreak: 'break-word',
    teleport: '#app',
  })
}

/** A short text with a tick. */
export const toastDone = (text: string, ms = 2000) =>
  void showSuccessToast({ ...aloud, message: text, duration: ms })

interface Question {
  title?: string
  yes?: string
  no?: string
  /** Marks the confirming button as one that cannot be undone. */
  danger?: boolean
}

/** What is asked is also the dialog's name: the component library means to give it one, and names nothing. */
const called = (name: string) => ({ 'aria-label': name, 'aria-labelledby': undefined })

/** Asks before a step: true when the user confirms. */
export const confirm = (text: string, { title, yes = '确定', no = '取消', danger }: Question = {}) =>
  showConfirmDialog({
    ...called(title || text),
    title,
    message: text,
    confirmButtonText: yes,
    cancelButtonText: no,
    confirmButtonColor: danger ? 'var(--danger)' : undefined,
  }).then(
    () => true,
    () => false,
  )

/** Tells something that the user has to acknowledge. */
export const tell = (text: string, title?: string, button = '确定') =>
  showDialog({ ...called(title || text), title, message: text, confirmButtonText: button })

// The blocking overlay stays up until everybody who raised it has lifted it. It covers the page that it was raised for:
// who goes back does not wait for what that page asked.

const raised = shallowRef<{ text: string; page?: Page; giveUp?: () => void }[]>([])
const inFront = computed(() => raised.value.filter(({ page }) => page === topPage()))
export const shownOverlay = computed(() => inFront.value.at(-1))
/** Ends whatever the page waits for. */
export const endWaiting = () => inFront.value.forEach((one) => one.giveUp?.())

/** What it says unless told more. */
export const usualText = '加载中...'

/**
 * Blocks the page that asks for it, else the one in front; call the result to lift it, as often as you like. Back closes
 * the page, or does what is given in its place.
 */
export function overlay(text = usualText, giveUp?: () => void) {
  const page = (hasInjectionContext() && inject(PAGE, undefined)) || topPage()
  const mine = { text, page, giveUp }
  raised.value = [...raised.value, mine]
  return () => {
    raised.value = raised.value.filter((one) => one !== mine)
  }
}

/**
 * Waits for what a tap has asked for beside a form: `await waitFor(ask(…))`. Back ends the waiting alone, and leaves what was
 * entered. Who has ended it, or gone on, gets nothing.
 */
export async function waitFor<T>(asked: Promise<T>): Promise<T | undefined> {
  const page = topPage()
  let giveUp = () => {}
  const ended = new Promise<undefined>((done) => (giveUp = () => done(undefined)))
  const given = await Promise.race([asked, ended]).finally(overlay(usualText, giveUp))
  if (page === topPage()) return given
}

import type { DOMPurify } from 'dompurify'
import { shallowRef } from 'vue'

// The purifier is only loaded for an app that meets markup at all.
const purifier = shallowRef<DOMPurify>()
let loading: Promise<void> | undefined

async function load() {
  const { default: purify } = await import('dompurify')
  // A link in a text must not take the app away.
  purify.addHook('afterSanitizeAttributes', (node) => {
    if (node.tagName === 'A') {
      node.setAttribute('target', '_blank')
      node.setAttribute('rel', 'noopener noreferrer')
    }
  })
  purifier.value = purify
}

export const holdsMarkup = (text: string) => /[<&]/.test(text)

/** The harmless part of a text with markup; empty until the purifier has arrived, then computed again. */
export function sanitise(text: string) {
  if (!purifier.value) {
    loading ??= load().catch(() => void (loading = undefined))
    return ''
  }
  return purifier.value.sanitize(text, { FORBID_TAGS: ['style', 'form'] })
}

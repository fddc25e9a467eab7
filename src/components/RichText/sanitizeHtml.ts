import type { DOMPurify } from 'dompurify'
import { shallowRef } from 'vue'

// DOMPurify is loaded only if a text contains markup.
const purifier = shallowRef<DOMPurify>()
let loading: Promise<void> | undefined

async function load() {
  const { default: purify } = await import('dompurify')
  // Links open outside of the app.
  purify.addHook('afterSanitizeAttributes', (node) => {
    if (node.tagName === 'A') {
      node.setAttribute('target', '_blank')
      node.setAttribute('rel', 'noopener noreferrer')
    }
  })
  purifier.value = purify
}

export const containsMarkup = (text: string) => /[<&]/.test(text)

/**
 * Returns the HTML without unsafe elements and attributes. Call it in a template or computed value: the result is '' until
 * the sanitizer has loaded, and then updates.
 */
export function sanitizeHtml(text: string) {
  if (!purifier.value) {
    loading ??= load().catch(() => void (loading = undefined))
    return ''
  }
  return purifier.value.sanitize(text, { FORBID_TAGS: ['style', 'form'] })
}

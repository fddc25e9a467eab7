import { createApp } from 'vue'
import { loadOnDemand } from '../loadOnDemand'

/**
 * Opens the camera to scan a barcode or QR code. Resolves with the text of the code, or '' if the user cancels. With
 * `barcodesOnly`, ignores QR codes.
 */
export async function scanCode({ barcodesOnly = false } = {}) {
  const component = await loadOnDemand(() => import('./Scanner.vue'))
  if (!component) return ''
  const container = document.createElement('div')
  document.querySelector('#app')!.append(container)
  return new Promise<string>((done) => {
    const scanner = createApp(component.default, {
      barcodesOnly,
      onDone(text: string) {
        scanner.unmount()
        container.remove()
        done(text)
      },
    })
    scanner.mount(container)
  })
}

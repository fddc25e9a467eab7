import { createApp } from 'vue'
import { fetchCode } from '../code'

/** Shows the scanner over the app; the text of the code, or '' when the user leaves it. `barcodes`: no QR codes. */
export async function scanCode({ barcodes = false } = {}) {
  const code = await fetchCode(() => import('./Scanner.vue'))
  if (!code) return ''
  const layer = document.createElement('div')
  document.querySelector('#app')!.append(layer)
  return new Promise<string>((done) => {
    const scanner = createApp(code.default, {
      barcodes,
      onDone(text: string) {
        scanner.unmount()
        layer.remove()
        done(text)
      },
    })
    scanner.mount(layer)
  })
}

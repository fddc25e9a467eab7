import { createApp } from 'vue'

/** Shows the scanner over the app; the text of the code, or '' when the user leaves it. `barcodes`: no QR codes. */
export async function scanCode({ barcodes = false } = {}) {
  const { default: Scanner } = await import('./Scanner.vue')
  const layer = document.createElement('div')
  document.querySelector('#app')!.append(layer)
  return new Promise<string>((done) => {
    const scanner = createApp(Scanner, {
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

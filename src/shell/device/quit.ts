/** Leaves the app. A browser closes only windows that it was asked to open: elsewhere an empty page remains. */
export function quitApp() {
  window.close()
  setTimeout(() => location.replace('about:blank'), 300)
}

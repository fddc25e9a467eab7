/** Closes the app. Browsers only close windows that were opened by a script; in others an empty page remains. */
export function quitApp() {
  window.close()
  setTimeout(() => location.replace('about:blank'), 300)
}

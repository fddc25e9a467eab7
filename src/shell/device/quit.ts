/** Closes the window of the app. If the browser doesn't allow that, shows an empty page. */
export function quitApp() {
  window.close()
  setTimeout(() => location.replace('about:blank'), 300)
}

/** What the app's runtime tells of itself and the device. */
export function appInfo() {
  const agent = navigator.userAgent
  const tablet = /Macintosh/.test(agent) && navigator.maxTouchPoints > 1 // an iPad says that it is a Mac
  const platform =
    tablet || /iPhone|iPad|iPod/.test(agent) ? 'ios' : /Android/.test(agent) ? 'android' : 'web'
  return {
    platform,
    version: __APP_VERSION__,
    /** How the runtime tells this app from others: a web app is known by its address. */
    id: location.host,
    /** The maker of the device; browsers seldom tell. */
    brand: platform === 'ios' ? 'Apple' : '',
  }
}

/** Returns the platform ('ios', 'android' or 'web'), the version and id of the app, and the maker of the device. */
export function appInfo() {
  const agent = navigator.userAgent
  const isIPad = /Macintosh/.test(agent) && navigator.maxTouchPoints > 1 // iPads identify themselves as Macs
  const platform =
    isIPad || /iPhone|iPad|iPod/.test(agent) ? 'ios' : /Android/.test(agent) ? 'android' : 'web'
  return {
    platform,
    version: __APP_VERSION__,
    /** Identifies the app to the service of the update check. For a web app it is the host name. */
    id: location.host,
    /** Maker of the device; '' if unknown, since most browsers don't reveal it. */
    brand: platform === 'ios' ? 'Apple' : '',
  }
}

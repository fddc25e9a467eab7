/**
 * Returns information about the app and the device:
 * - `platform`: 'ios', 'android' or 'web'.
 * - `version`: the version of the app.
 * - `id`: the host name, which identifies the app when it looks for updates.
 * - `brand`: the maker of the device, or '' if it is unknown.
 */
export function appInfo() {
  const agent = navigator.userAgent
  const isIPad = /Macintosh/.test(agent) && navigator.maxTouchPoints > 1 // iPads identify themselves as Macs
  const platform =
    isIPad || /iPhone|iPad|iPod/.test(agent) ? 'ios' : /Android/.test(agent) ? 'android' : 'web'
  return {
    platform,
    version: __APP_VERSION__,
    id: location.host,
    brand: platform === 'ios' ? 'Apple' : '', // other browsers don't reveal it
  }
}

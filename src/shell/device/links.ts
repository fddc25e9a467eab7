/** Opens a link as a tap on it would. */
function clickLink(href: string, target = '') {
  const link = Object.assign(document.createElement('a'), { href, target, rel: 'noopener' })
  document.body.append(link)
  link.click()
  link.remove()
}

export const callNumber = (number: string) =>
  clickLink(`tel:${number.normalize('NFKC').replace(/[^\d+*#,]/g, '')}`)

/** Opens a URL in a new window, or a stored file by its path. Ignores URLs that aren't http, https or blob. */
export function openUrl(url: string) {
  const { protocol, href } = new URL(url, location.origin)
  if (/^(https?|blob):$/.test(protocol)) clickLink(href, '_blank')
}

/** Opens a link that belongs to another app, such as `mail:` or `maps:`. Resolves with false if no app has opened. */
export function openOtherApp(link: string) {
  return new Promise<boolean>((done) => {
    const handleBlur = () => settle(true) // the window loses the focus when another app opens
    const timer = setTimeout(() => settle(false), 1500)
    function settle(result: boolean) {
      clearTimeout(timer)
      window.removeEventListener('blur', handleBlur)
      done(result)
    }
    window.addEventListener('blur', handleBlur)
    clickLink(link)
  })
}

/** Follows a link as a tap on it would. */
function follow(href: string, target = '') {
  const link = Object.assign(document.createElement('a'), { href, target, rel: 'noopener' })
  document.body.append(link)
  link.click()
  link.remove()
}

/** Starts a phone call. */
export const callNumber = (number: string) =>
  follow(`tel:${number.normalize('NFKC').replace(/[^\d+*#,]/g, '')}`)

/** Opens an address, or a stored file by its path, beside the app. Only the web's own kinds of address are followed. */
export function openAddress(address: string) {
  const { protocol, href } = new URL(address, location.origin)
  if (/^(https?|blob):$/.test(protocol)) follow(href, '_blank')
}

/** Opens a link of another app (`mail:`, `maps:`); false when no app has taken it. */
export function openOtherApp(link: string) {
  return new Promise<boolean>((done) => {
    const taken = () => settle(true)
    const timer = setTimeout(() => settle(false), 1500)
    function settle(result: boolean) {
      clearTimeout(timer)
      window.removeEventListener('blur', taken)
      done(result)
    }
    window.addEventListener('blur', taken)
    follow(link)
  })
}

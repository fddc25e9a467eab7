import type { MiddlewareHandler } from 'hono'

/**
 * Every web page that is open on this machine reaches the service, and may do so under a name of its own that leads here.
 * So whoever asks has to name the machine itself or one of `hosts`, and to be a page that came from there, if a page at all.
 */
export function door(hosts: string[], log: (line: string) => void): MiddlewareHandler {
  const known = new Set(['127.0.0.1', 'localhost', '[::1]', ...hosts])
  const refused = new Set<string>()
  return async (http, next) => {
    const asked = new URL(http.req.url)
    const page = http.req.header('origin')
    const from = page === undefined ? asked : URL.canParse(page) ? new URL(page) : undefined
    if (known.has(asked.hostname) && from && (from.host === asked.host || hosts.includes(from.hostname)))
      return next()
    const who = `${asked.host}${page ? `, by a page of ${page}` : ''}`
    if (refused.size < 100 && !refused.has(who))
      log(`Refused: a request to ${who}. HOSTS may name further hosts.`)
    refused.add(who)
    return http.text('本服务只接受本机页面的请求', 403)
  }
}

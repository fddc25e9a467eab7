import { isIPv4, isIPv6 } from 'node:net'
import type { HttpBindings } from '@hono/node-server'
import type { Context as Http, MiddlewareHandler } from 'hono'
import { longText, refuse, type RequestFields } from './core'

/**
 * Returns the host names in a list that is separated by spaces, commas or semicolons. Whole URLs are accepted, too. Throws
 * an error if a name is invalid.
 */
export const parseHostNames = (list: string): string[] =>
  list
    .split(/[\s,，;；]+/)
    .filter(Boolean)
    .map((name) => new URL(name.includes('://') ? name : `https://${name}`).hostname)

/**
 * Creates middleware that only accepts requests to known hosts: this machine and `allowedHosts`. Rejects requests from web
 * pages of other hosts, too, unless `allowedHosts` contains the page's host. `log` gets a line about each rejected host.
 */
export function checkHostAndOrigin(allowedHosts: string[], log: (line: string) => void): MiddlewareHandler {
  const knownHosts = new Set(['127.0.0.1', 'localhost', '[::1]', ...allowedHosts])
  const logged = new Set<string>()
  return async (http, next) => {
    const url = new URL(http.req.url)
    // Browsers send this header with POST requests. Without it, the request counts as one of this service.
    const originHeader = http.req.header('origin')
    const origin = originHeader === undefined ? url : parseOrigin(originHeader)
    const isFromKnownPage = !!origin && (origin.host === url.host || allowedHosts.includes(origin.hostname))
    if (knownHosts.has(url.hostname) && isFromKnownPage) return next()
    const source = toLogLine(`${url.host}${originHeader ? ` from the web page ${originHeader}` : ''}`)
    if (logged.size < 100 && !logged.has(source)) {
      log(`Rejected a request to ${source}. If this host is yours, add it to HOSTS.`)
      logged.add(source)
    }
    return http.text('本服务只接受本机页面的请求', 403)
  }
}

const parseOrigin = (text: string) => (URL.canParse(text) ? new URL(text) : undefined)

/** Shortens text from a request to 200 characters without line breaks, so that it can't forge lines of the log. */
export const toLogLine = (text: string) =>
  text.slice(0, 200).replace(/[\s\p{C}]+/gu, ' ') + (text.length > 200 ? '…' : '')

/**
 * Throws a refusal if a request contains a text that is too long, or the path of an attachment on another host. Rows of
 * lists are checked, too.
 */
export function validateFields(request: RequestFields): void {
  const validate = (value: unknown, name: string): void => {
    const isPath = /(path|url|icon)$/i.test(name)
    const parsed = typeof value === 'string' && !isPath ? parseJsonList(value) : value
    if (parsed && typeof parsed === 'object')
      // Everything in a list of paths is a path, too.
      for (const [key, each] of Object.entries(parsed)) validate(each, isPath ? name : key)
    else if (typeof value !== 'string') return
    else if (isPath && !value.split(',').every(isLocalPath)) refuse('附件不在本服务中,请删除后重新上传')
    else longText.parse(value, name)
  }
  validate(request, '')
}
/** Allows only plain paths. The address of another host contains `//` or `:`, and a link to a page of the app `?`. */
const isLocalPath = (path: string) => !/[^\w./-]|\/\//.test(path)

/**
 * Replaces links to other hosts in the attachments of a reply: `https://other.host/a.png` becomes `/files/a.png`. Pass this
 * function to `JSON.stringify` as its replacer. Only the fields `file_path` and `field_value` are changed.
 */
export function replaceForeignPaths(name: string, value: unknown): unknown {
  if (typeof value !== 'string') return value
  if (name === 'file_path') return toLocalPath(value)
  // The answers of a form contain their files as JSON.
  return name === 'field_value' ? value.replace(/(?<="url":")[^"]*/g, toLocalPath) : value
}
const toLocalPath = (path: string) => (isLocalPath(path) ? path : `/files/${path.replace(/^.*[^\w.-]/s, '')}`)

/** Parses a list that was sent as JSON. Returns nothing for other texts, such as an object pasted into a remark. */
function parseJsonList(text: string): object | undefined {
  try {
    return /^\s*\[/.test(text) ? JSON.parse(text) : undefined
  } catch {
    return
  }
}

/**
 * Returns the client's IP address, by which failed sign-ins are counted. An IPv6 address is shortened to its network. If a
 * proxy on this machine has forwarded the request, the address comes from `X-Forwarded-For`. Without `allowedHosts`, the
 * header is ignored.
 */
export function getClientAddress(http: Http, allowedHosts: string[]): string {
  const direct = parseAddress((http.env as Partial<HttpBindings>)?.incoming?.socket.remoteAddress ?? '')
  // Without allowed hosts there is no proxy, and the header can only come from the client.
  if (!allowedHosts.length || !isLoopback(direct)) return toNetwork(direct)
  const hops = (http.req.header('x-forwarded-for') ?? '').split(',').map(parseAddress)
  return toNetwork(hops.findLast((hop) => !isLoopback(hop)) || direct)
}

const isLoopback = (address: string) => address === '::1' || address.startsWith('127.')

/** Removes the port and brackets that some proxies add to an address. Returns '' for anything but an address. */
function parseAddress(hop: string): string {
  const address = hop
    .trim()
    .replace(/^\[(.*)\](:\d+)?$/, '$1')
    .replace(/^([\d.]+):\d+$/, '$1')
    .replace(/^::ffff:(?=[\d.]+$)/i, '')
  return isIPv4(address) || isIPv6(address) ? address : ''
}

/**
 * Shortens an IPv6 address to its network, the first 64 bits. A client usually owns its whole network and could take a new
 * address for each attempt. Returns IPv4 addresses unchanged.
 */
function toNetwork(address: string): string {
  if (!isIPv6(address)) return address
  const [before = [], after = []] = new URL(`http://[${address.replace(/%.*/, '')}]`).hostname
    .slice(1, -1)
    .split('::')
    .map((part) => part.split(':').filter(Boolean))
  const between = Array(8 - before.length - after.length).fill('0')
  return [...before, ...between, ...after].slice(0, 4).join(':')
}

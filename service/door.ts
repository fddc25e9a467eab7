import { isIPv4, isIPv6 } from 'node:net'
import type { HttpBindings } from '@hono/node-server'
import type { Context as Http, MiddlewareHandler } from 'hono'
import { longText, refuse, type Request } from './books'

/** The names in a list that people have written: of https://Books.example.com:8443/ books.example.com counts. */
export const hostsIn = (list: string): string[] =>
  list
    .split(/[\s,，;；]+/)
    .filter(Boolean)
    .map((name) => new URL(name.includes('://') ? name : `https://${name}`).hostname)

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
    const who = brief(`${asked.host}${page ? `, by a page of ${page}` : ''}`)
    if (refused.size < 100 && !refused.has(who)) {
      log(`Refused: a request to ${who}. HOSTS may name further hosts.`)
      refused.add(who)
    }
    return http.text('本服务只接受本机页面的请求', 403)
  }
}

/** What somebody has sent, as a log can hold it: the beginning, in one line. */
export const brief = (text: string) =>
  text.slice(0, 200).replace(/[\s\p{C}]+/gu, ' ') + (text.length > 200 ? '…' : '')

/**
 * What no request may bring, whichever room it asks and however deep in a list: a text without end, or the address of a file
 * that lies elsewhere. Others open what is attached to a record.
 */
export function inspect(request: Request): void {
  const look = (value: unknown, name: string): void => {
    const leads = /(path|url|icon)$/i.test(name)
    const held = typeof value === 'string' && !leads ? listIn(value) : value
    if (held && typeof held === 'object')
      for (const [key, each] of Object.entries(held)) look(each, leads ? name : key)
    else if (typeof value !== 'string') return
    else if (leads && !value.split(',').every(isOurs)) refuse('附件不在本服务中,请删除后重新上传')
    else longText.read(value, name)
  }
  look(request, '')
}
/** A plain path: with a host, or what asks a page of the app for something, it would hold another sign. */
const isOurs = (path: string) => !/[^\w./-]|\/\//.test(path)

/** Older books may hold such an address all the same. What the app opens out of a reply leads here, where nothing is found. */
export function homeward(name: string, value: unknown): unknown {
  if (typeof value !== 'string') return value
  if (name === 'file_path') return home(value)
  // The files of a filled form travel as a text.
  return name === 'field_value' ? value.replace(/(?<="url":")[^"]*/g, home) : value
}
const home = (path: string) => (isOurs(path) ? path : `/files/${path.replace(/^.*[^\w.-]/s, '')}`)

/** A list that travels as a text. Somebody may have pasted an object into a remark: that is no more than a text. */
function listIn(text: string): object | undefined {
  try {
    return /^\s*\[/.test(text) ? JSON.parse(text) : undefined
  } catch {
    return
  }
}

/**
 * From where somebody asks. All who come through a proxy on this machine have its address: there the last hop outside
 * of this machine counts, which the proxy has added, and not what a client may have written in front of it.
 */
export function askedFrom(http: Http, hosts: string[]): string {
  const direct = addressIn((http.env as Partial<HttpBindings>)?.incoming?.socket.remoteAddress ?? '')
  if (!hosts.length || !isHere(direct)) return networkOf(direct)
  const hops = (http.req.header('x-forwarded-for') ?? '').split(',').map(addressIn)
  return networkOf(hops.findLast((hop) => !isHere(hop)) || direct)
}

const isHere = (address: string) => address === '::1' || address.startsWith('127.')

/** Some proxies write a port behind an address, and then brackets around one with colons. */
function addressIn(hop: string): string {
  const address = hop
    .trim()
    .replace(/^\[(.*)\](:\d+)?$/, '$1')
    .replace(/^([\d.]+):\d+$/, '$1')
    .replace(/^::ffff:(?=[\d.]+$)/i, '')
  return isIPv4(address) || isIPv6(address) ? address : ''
}

/** Whoever has an IPv6 address has a whole network of them, named by its first half, and could change it for each try. */
function networkOf(address: string): string {
  if (!isIPv6(address)) return address
  const [before = [], after = []] = new URL(`http://[${address.replace(/%.*/, '')}]`).hostname
    .slice(1, -1)
    .split('::')
    .map((part) => part.split(':').filter(Boolean))
  const between = Array(8 - before.length - after.length).fill('0')
  return [...before, ...between, ...after].slice(0, 4).join(':')
}

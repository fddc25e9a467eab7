import { randomBytes } from 'node:crypto'
import { createWriteStream, rmSync } from 'node:fs'
import { basename, extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { Busboy, type BusboyFileStream, type BusboyHeaders } from '@fastify/busboy'
import type { StoredFile } from './actions'

const MB = 1024 * 1024
/** A file may be as large as the app sends them; all else that a request says is small, and what a stranger says tiny. */
const most = { file: 100 * MB, texts: 4 * MB, strangers: MB / 16, fields: 1000 }
export const largest = most.file + most.texts

/** What a request sends: texts, and a file that lies in its folder by then. */
export interface Form {
  fields: Record<string, string>
  file?: StoredFile
}

const faults = { 400: '请求格式不正确', 408: '提交超时,请检查网络', 413: '提交的内容过大' }
/** What is no form, too much of one, or one that never ends. */
export class FormFault extends Error {
  constructor(readonly status: keyof typeof faults) {
    super(faults[status])
  }
}

const fiveMinutes = 300_000
/**
 * A request's body, of which a slow phone may send 2 KB a second; a short one may take some minutes all the same. No silence
 * lasts longer.
 */
export async function* arriving({ body }: Request): AsyncGenerator<Uint8Array> {
  if (!body) return
  const chunks = (body as unknown as AsyncIterable<Uint8Array>)[Symbol.asyncIterator]()
  let end = Date.now() + fiveMinutes
  for (;;) {
    let late: NodeJS.Timeout
    const patience = new Promise<never>((_, fail) => {
      const left = Math.min(end - Date.now(), fiveMinutes)
      late = setTimeout(() => fail(new FormFault(408)), left)
    })
    const { done, value } = await Promise.race([chunks.next(), patience]).finally(() => clearTimeout(late))
    if (done) return
    end += value.length / 2
    yield value
  }
}

/**
 * Reads a form as it arrives. A file goes straight to the disk, and stays there only if whoever sent it may. Before anything
 * large is kept, `admit` looks at the fields that have come so far, and refuses strangers: the app sends its session first.
 */
export async function readForm(
  request: Request,
  folder: string,
  admit: (fields: Form['fields']) => void,
): Promise<Form> {
  const { headers } = request
  const bringsFile = headers.get('content-type')?.startsWith('multipart/')
  if (Number(headers.get('content-length')) > (bringsFile ? largest : most.texts)) throw new FormFault(413)

  const form: Form = { fields: {} }
  let content: BusboyFileStream | undefined
  let stored: Promise<unknown> | undefined
  let diskFault: unknown
  let count = 0
  let tooMuch = false
  let isKnown = false
  let refusal: unknown
  const stop = new AbortController()

  const meet = () => {
    try {
      if (!isKnown) admit(form.fields)
      isKnown = true
    } catch (error) {
      refusal = error
    }
  }
  async function* wanted() {
    let read = 0
    for await (const chunk of arriving(request)) {
      read += chunk.length
      const texts = read - (content?.bytesRead ?? 0)
      tooMuch ||= texts > (refusal && bringsFile ? largest : most.texts)
      if (tooMuch) throw new FormFault(413)
      // Most apps hear an answer only once they have sent all.
      if (refusal) continue
      yield chunk
      if (texts > most.strangers) meet()
    }
    if (refusal) throw refusal
  }
  try {
    const limits = { fields: most.fields + 1, fieldSize: most.texts, files: 1, fileSize: most.file }
    const parser = new Busboy({ headers: Object.fromEntries(headers) as BusboyHeaders, limits })
      .on('field', (name, value) => {
        form.fields[name] = value
        tooMuch ||= ++count > most.fields
      })
      .on('file', (_, stream, name) => {
        meet()
        if (refusal) return void stream.on('error', () => {}).resume()
        content = stream.on('limit', () => (tooMuch = true))
        form.file = { path: `/files/${unguessable(name)}`, name }
        stored = pipeline(stream, createWriteStream(placeOf(form.file.path, folder))).catch((error) => {
          diskFault = error
          stop.abort()
        })
      })
    await pipeline(wanted, parser, { signal: stop.signal })
    await stored
    if (tooMuch) throw new FormFault(413)
    return form
  } catch (error) {
    const fault = diskFault ?? (error === refusal || error instanceof FormFault ? error : new FormFault(400))
    content?.destroy()
    await stored
    if (form.file) drop([form.file.path], folder)
    throw fault
  }
}

/** Where a stored file lies. */
export const placeOf = (path: string, folder: string) => join(folder, basename(path))
export function drop(paths: string[], folder: string): void {
  for (const path of paths)
    try {
      rmSync(placeOf(path, folder), { force: true })
    } catch {
      // On Windows a file stays that somebody reads just now. What was saved is saved all the same.
    }
}

function unguessable(name: string): string {
  const extension = /^\.\w{1,8}$/.exec(extname(name))?.[0].toLowerCase() ?? ''
  return randomBytes(16).toString('hex') + extension
}

import { randomBytes } from 'node:crypto'
import { createWriteStream, rmSync } from 'node:fs'
import { basename, extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { Busboy, type BusboyFileStream, type BusboyHeaders } from '@fastify/busboy'
import type { StoredFile } from './actions'

const MB = 1024 * 1024
/** A file may be as large as the app sends them; all else that a request says is small. */
const most = { file: 100 * MB, texts: 4 * MB, fields: 1000 }

/** What a request sends: texts, and a file that lies in its folder by then. */
export interface Form {
  fields: Record<string, string>
  file?: StoredFile
}

/** What is no form, or too much of one. */
export class FormFault extends Error {
  constructor(readonly status: 400 | 413) {
    super(status === 413 ? '提交的内容过大' : '请求格式不正确')
  }
}

/** Reads a form as it arrives. A file goes straight to the disk, and stays there only if whoever sent it may. */
export async function readForm(request: Request, folder: string): Promise<Form> {
  const { headers } = request
  const bringsFile = headers.get('content-type')?.startsWith('multipart/')
  if (Number(headers.get('content-length')) > most.texts + (bringsFile ? most.file : 0))
    throw new FormFault(413)

  const form: Form = { fields: {} }
  const body = request.body as AsyncIterable<Uint8Array> | null
  let content: BusboyFileStream | undefined
  let stored: Promise<unknown> | undefined
  let diskFault: unknown
  let count = 0
  let tooMuch = false
  const stop = new AbortController()

  async function* arriving() {
    let read = 0
    for await (const chunk of body ?? []) {
      read += chunk.length
      tooMuch ||= read - (content?.bytesRead ?? 0) > most.texts
      if (tooMuch) throw new FormFault(413)
      yield chunk
    }
  }
  try {
    const limits = { fields: most.fields + 1, fieldSize: most.texts, files: 1, fileSize: most.file }
    const parser = new Busboy({ headers: Object.fromEntries(headers) as BusboyHeaders, limits })
      .on('field', (name, value) => {
        form.fields[name] = value
        tooMuch ||= ++count > most.fields
      })
      .on('file', (_, stream, name) => {
        content = stream.on('limit', () => (tooMuch = true))
        form.file = { path: `/files/${unguessable(name)}`, name }
        stored = pipeline(stream, createWriteStream(placeOf(form.file.path, folder))).catch((error) => {
          diskFault = error
          stop.abort()
        })
      })
    await pipeline(arriving, parser, { signal: stop.signal })
    await stored
    if (tooMuch) throw new FormFault(413)
    return form
  } catch (error) {
    const fault = diskFault ?? (error instanceof FormFault ? error : new FormFault(400))
    content?.destroy()
    await stored
    if (form.file) drop([form.file.path], folder)
    throw fault
  }
}

const placeOf = (path: string, folder: string) => join(folder, basename(path))
export const drop = (paths: string[], folder: string) =>
  paths.forEach((path) => rmSync(placeOf(path, folder), { force: true }))

function unguessable(name: string): string {
  const extension = /^\.\w{1,8}$/.exec(extname(name))?.[0].toLowerCase() ?? ''
  return randomBytes(16).toString('hex') + extension
}

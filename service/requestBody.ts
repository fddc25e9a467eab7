import { randomBytes } from 'node:crypto'
import { createWriteStream, rmSync } from 'node:fs'
import { basename, extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { Busboy, type BusboyFileStream, type BusboyHeaders } from '@fastify/busboy'
import type { StoredFile } from './actions'

const MB = 1024 * 1024
const sizeLimits = {
  /** Bytes of an uploaded file. */
  file: 100 * MB,
  /** Bytes of everything else in a request. */
  texts: 4 * MB,
  /** Bytes that are read before the session is checked. */
  unauthenticated: MB / 16,
  /** Number of fields. */
  fields: 1000,
}
/** In bytes. */
export const maxRequestSize = sizeLimits.file + sizeLimits.texts

/** The fields of a request, and its uploaded file, if there is one. The file has been stored already. */
export interface ParsedForm {
  fields: Record<string, string>
  file?: StoredFile
}

const errorTexts = { 400: '请求格式不正确', 408: '提交超时,请检查网络', 413: '提交的内容过大' }
/** The body of a request is malformed (400), arrives too slowly (408) or is too large (413). */
export class RequestBodyError extends Error {
  constructor(readonly status: keyof typeof errorTexts) {
    super(errorTexts[status])
  }
}

const fiveMinutes = 300_000
/** Yields the body of a request in parts, as it arrives. Throws a `RequestBodyError` if the client sends too slowly. */
export async function* readBody({ body }: Request): AsyncGenerator<Uint8Array> {
  if (!body) return
  const chunks = (body as unknown as AsyncIterable<Uint8Array>)[Symbol.asyncIterator]()
  let deadline = Date.now() + fiveMinutes
  for (;;) {
    let timer: NodeJS.Timeout
    const timeout = new Promise<never>((_, reject) => {
      const left = Math.min(deadline - Date.now(), fiveMinutes)
      timer = setTimeout(() => reject(new RequestBodyError(408)), left)
    })
    const { done, value } = await Promise.race([chunks.next(), timeout]).finally(() => clearTimeout(timer))
    if (done) return
    deadline += value.length / 2 // in milliseconds: the client has to send at least 2 kB a second
    yield value
  }
}

/**
 * Parses a form as it arrives, and stores its file in `folder`. `checkSession` gets the first fields, and has to throw if
 * the session is invalid. If the request fails, the file is deleted again.
 */
export async function readForm(
  request: Request,
  folder: string,
  checkSession: (fields: ParsedForm['fields']) => void,
): Promise<ParsedForm> {
  const { headers } = request
  const isMultipart = headers.get('content-type')?.startsWith('multipart/')
  if (Number(headers.get('content-length')) > (isMultipart ? maxRequestSize : sizeLimits.texts))
    throw new RequestBodyError(413)

  const form: ParsedForm = { fields: {} }
  let fileStream: BusboyFileStream | undefined
  let fileStored: Promise<unknown> | undefined
  let diskError: unknown
  let fieldCount = 0
  let isTooLarge = false
  let isAuthenticated = false
  let refusal: unknown
  const abort = new AbortController()

  /** Checks the session with the fields so far. If it is invalid, sets `refusal`. */
  const authenticate = () => {
    try {
      if (!isAuthenticated) checkSession(form.fields)
      isAuthenticated = true
    } catch (error) {
      refusal = error
    }
  }
  async function* limitedBody() {
    let receivedBytes = 0
    for await (const chunk of readBody(request)) {
      receivedBytes += chunk.length
      const textBytes = receivedBytes - (fileStream?.bytesRead ?? 0)
      // After a refusal the file isn't parsed any more, so its bytes count as well.
      isTooLarge ||= textBytes > (refusal && isMultipart ? maxRequestSize : sizeLimits.texts)
      if (isTooLarge) throw new RequestBodyError(413)
      // The rest of a refused request is read and dropped: most clients read the reply only after they have sent everything.
      if (refusal) continue
      yield chunk
      if (textBytes > sizeLimits.unauthenticated) authenticate()
    }
    if (refusal) throw refusal
  }
  try {
    const limits = {
      fields: sizeLimits.fields + 1,
      fieldSize: sizeLimits.texts,
      files: 1,
      fileSize: sizeLimits.file,
    }
    const parser = new Busboy({ headers: Object.fromEntries(headers) as BusboyHeaders, limits })
      .on('field', (name, value) => {
        form.fields[name] = value
        isTooLarge ||= ++fieldCount > sizeLimits.fields
      })
      .on('file', (_, stream, name) => {
        authenticate()
        if (refusal) return void stream.on('error', () => {}).resume()
        fileStream = stream.on('limit', () => (isTooLarge = true))
        form.file = { path: `/files/${randomFileName(name)}`, name }
        const target = createWriteStream(storedFilePath(form.file.path, folder))
        fileStored = pipeline(stream, target).catch((error) => {
          diskError = error
          abort.abort()
        })
      })
    await pipeline(limitedBody, parser, { signal: abort.signal })
    await fileStored
    if (isTooLarge) throw new RequestBodyError(413)
    return form
  } catch (error) {
    const isKnownError = error === refusal || error instanceof RequestBodyError
    const cause = diskError ?? (isKnownError ? error : new RequestBodyError(400))
    fileStream?.destroy()
    await fileStored
    if (form.file) deleteStoredFiles([form.file.path], folder)
    throw cause
  }
}

/** Returns where on the disk a stored file is. `path` is its address, such as '/files/0a1b.pdf'. */
export const storedFilePath = (path: string, folder: string) => join(folder, basename(path))

/**
 * Deletes uploaded files from `folder`. `paths` contains their addresses, such as '/files/0a1b.pdf'. A file that can't be
 * deleted is ignored.
 */
export function deleteStoredFiles(paths: string[], folder: string): void {
  for (const path of paths)
    try {
      rmSync(storedFilePath(path, folder), { force: true })
    } catch {
      // The action has succeeded, and the file is left over at worst.
    }
}

/** Returns a random name that can't be guessed, with the extension of the uploaded file. */
function randomFileName(name: string): string {
  const extension = /^\.\w{1,8}$/.exec(extname(name))?.[0].toLowerCase() ?? ''
  return randomBytes(16).toString('hex') + extension
}

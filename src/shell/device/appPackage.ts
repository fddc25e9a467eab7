declare global {
  interface Window {
    /** Replaces some of the functions below. A native wrapper around the app, or a test, sets it. */
    devicePackage?: Partial<typeof browser>
  }
}

const browser = {
  /** Downloads a package and reports the progress in percent. Resolves with null if the download fails or is aborted. */
  download(url: string, progress: (percent: number) => void, signal: AbortSignal) {
    return new Promise<Blob | null>((done) => {
      const request = new XMLHttpRequest() // fetch reports no progress
      request.open('GET', url)
      request.responseType = 'blob'
      request.addEventListener('progress', ({ loaded, total }) => {
        if (total) progress(Math.floor((loaded / total) * 100))
      })
      request.addEventListener('loadend', () => done(request.status === 200 ? request.response : null))
      signal.addEventListener('abort', () => request.abort())
      request.send()
    })
  },

  /** Saves the package as a download. Browsers can't install it: the phone offers that to the user. */
  async install(file: Blob, name: string) {
    const href = URL.createObjectURL(file)
    Object.assign(document.createElement('a'), { href, download: name }).click()
    setTimeout(() => URL.revokeObjectURL(href), 60_000)
  },

  restart: () => location.reload(),
}

export const appPackage = { ...browser, ...window.devicePackage }

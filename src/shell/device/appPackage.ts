declare global {
  interface Window {
    /** Stands in for members of the browser's own: a frame around the app, or a test. */
    devicePackage?: Partial<typeof browser>
  }
}

const browser = {
  /** Fetches a package and reports how far it is, in percent; null when it did not arrive whole. */
  download(address: string, progress: (percent: number) => void, given: AbortSignal) {
    return new Promise<Blob | null>((done) => {
      const request = new XMLHttpRequest() // fetch tells nothing of what has come so far
      request.open('GET', address)
      request.responseType = 'blob'
      request.addEventListener('progress', ({ loaded, total }) => {
        if (total) progress(Math.floor((loaded / total) * 100))
      })
      request.addEventListener('loadend', () => done(request.status === 200 ? request.response : null))
      given.addEventListener('abort', () => request.abort())
      request.send()
    })
  },

  /** A browser installs nothing: it hands the package to the phone, which asks the user. */
  async install(file: Blob, name: string) {
    const href = URL.createObjectURL(file)
    Object.assign(document.createElement('a'), { href, download: name }).click()
    setTimeout(() => URL.revokeObjectURL(href), 60_000)
  },

  restart: () => location.reload(),
}

export const appPackage = { ...browser, ...window.devicePackage }

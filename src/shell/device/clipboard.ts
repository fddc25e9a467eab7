/** Copies a text to the clipboard. Resolves with true, or with false if the browser doesn't allow it. */
export async function copyText(text: string) {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    return copyBySelection(text)
  }
}

/** Copies with the older `execCommand`, which also works on pages without HTTPS. */
function copyBySelection(text: string) {
  const box = Object.assign(document.createElement('textarea'), { value: text })
  document.body.append(box)
  box.select()
  const copied = document.execCommand('copy')
  box.remove()
  return copied
}

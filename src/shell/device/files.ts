/**
 * Lets the user choose files. Resolves with [] if the user cancels. `accept` limits the file types: 'image/png,image/jpeg'.
 */
export function chooseFiles({ accept = '', multiple = true } = {}) {
  return new Promise<File[]>((done) => {
    const input = Object.assign(document.createElement('input'), {
      type: 'file',
      accept,
      multiple,
      hidden: true,
    })
    const settle = () => {
      input.remove()
      done([...(input.files ?? [])])
    }
    input.addEventListener('change', settle)
    input.addEventListener('cancel', settle)
    document.body.append(input) // some phones ignore an input that isn't in the document
    input.click()
  })
}

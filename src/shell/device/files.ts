/** Lets the user choose files; none when the choice is cancelled. */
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
    document.body.append(input) // some phones forget an input that stands nowhere
    input.click()
  })
}

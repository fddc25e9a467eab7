/** Thrown by an action: the user is told the text, and nothing that the action did is kept. */
export class Refusal extends Error {
  constructor(
    text: string,
    /** Further fields of the reply, for pages that answer a refusal themselves. */
    readonly payload: object = {},
  ) {
    super(text)
  }
}

export function refuse(text: string, payload?: object): never {
  throw new Refusal(text, payload)
}

/** An error for the user: the app shows its message, and the action that throws it is rolled back. */
export class Refusal extends Error {
  constructor(
    text: string,
    /** Further fields of the reply, for pages that handle the refusal themselves. */
    readonly payload: object = {},
  ) {
    super(text)
  }
}

/** Throws a `Refusal`. */
export function refuse(text: string, payload?: object): never {
  throw new Refusal(text, payload)
}

/** An error for the user. Throw it with `refuse`. */
export class Refusal extends Error {
  constructor(
    text: string,
    /** Further fields of the reply, for pages that handle the refusal themselves. */
    readonly payload: object = {},
  ) {
    super(text)
  }
}

/**
 * Ends the action and shows `text` to the user. Everything that the action has written so far is undone. So it may save a
 * record first and check the complete record afterwards.
 */
export function refuse(text: string, payload?: object): never {
  throw new Refusal(text, payload)
}

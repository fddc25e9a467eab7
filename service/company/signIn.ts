/** How to sign in to the company that the service starts with. */
export const signIn = {
  administrator: { name: '13800000001', password: '123456' },
  clerk: { name: '13800000002', password: '123456' },
  /** The administrator of the demonstration's second company. */
  second: { name: '13800000011', password: '123456' },
}

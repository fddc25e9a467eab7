/** Login names and passwords of the accounts in the seed data. */
export const signIn = {
  administrator: { name: '13800000001', password: '123456' },
  clerk: { name: '13800000002', password: '123456' },
  /** Administrator of the second company in the demo. */
  second: { name: '13800000011', password: '123456' },
}

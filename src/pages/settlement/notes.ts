/** How the two ways to choose amounts are explained: one total, or bill by bill. */
export const notesOf = (word: '核销' | '对冲', debts: string) => ({
  total: `直接输入${word}总额，系统将自动按时间最早的${debts}开始${word}`,
  each: `在${debts}明细中输入${word}金额，可以一次多笔，即可${word}用户指定的${debts}`,
})

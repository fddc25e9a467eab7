/** What money is held in advance for: the items of the ledgers 'prereceivable' and 'prepayable'. */
export const advance = { loan: 1, deposit: 3, goods: 5 }

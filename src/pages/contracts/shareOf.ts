import { contractSideOf } from './contractSides'

/** The link to a contract for somebody outside the app, as its menu needs it. */
export const shareOf = ({ id, date, payee_name }: Record<string, any>, contract_type: string) => ({
  share_type: 3 as const,
  data_id: id,
  label: '分享合同',
  page: 'agreementDetail',
  query: { contract_type },
  title: `${contractSideOf({ contract_type }).what}分享`,
  text: `${date} ${payee_name}合同详情,点击查看`,
})

import { parseContractSide } from './contractSides'

/**
 * Returns the properties for the share menu of a contract. `contract_type`: '1' sales contract, others purchase contract.
 */
export const contractShareLink = ({ id, date, payee_name }: Record<string, any>, contract_type: string) => ({
  share_type: 3 as const,
  data_id: id,
  label: '分享合同',
  page: 'agreementDetail',
  query: { contract_type },
  title: `${parseContractSide({ contract_type }).label}分享`,
  text: `${date} ${payee_name}合同详情,点击查看`,
})

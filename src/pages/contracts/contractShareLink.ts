import { shareTypes } from '@/shared/shares'
import { parseContractSide } from './contractSides'

/**
 * Returns the properties for the share menu of a contract. `contract_type`: '1' sales contract, others purchase contract.
 */
export const contractShareLink = (
  { id, date, payee_name: counterparty }: Record<string, any>,
  contract_type: string,
) => ({
  share_type: shareTypes.contract,
  data_id: id,
  label: '分享合同',
  page: 'agreementDetail',
  query: { contract_type },
  title: `${parseContractSide({ contract_type }).label}分享`,
  text: `${date} ${counterparty}合同详情,点击查看`,
})

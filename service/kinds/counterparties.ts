import { kind, text, type Stored, code } from '../books'

/** A customer or supplier. */
export const counterparty = kind(
  'counterparty',
  {
    payee_name: text,
    linkman: text,
    telephone: text,
    address: text,
    remark: text,
    /** Its identity tags, such as 客户 and 供应商: comma-joined names. */
    customer_type: text,
    /** 1 in use, 2 stopped. */
    status: code,
  },
  { module: 'customer_list', search: ['payee_name', 'linkman', 'telephone'] },
)
export type Counterparty = Stored<(typeof counterparty)['shape']>

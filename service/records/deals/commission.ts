import { round } from '../../books'
import type { Product } from '../goods/products'
import { type Document, type DocumentLine, piecesOf } from './documents'

/**
 * What selling and installing the goods of a line brings to staff, as their product says: so much for each piece, or a
 * part of what the line comes to. The seller is the document's.
 */
export function commissionOf(product: Product, line: DocumentLine, { employee_id, employee_name }: Document) {
  const share = (each: number | '', rate: number | '') => {
    const amount = round(each ? each * piecesOf(line) : (line.amount * (rate || 0)) / 100)
    return { amount, rate: line.amount ? round((amount / line.amount) * 100) : 0 }
  }
  const selling = share(product.sales_commission_amount, product.sales_commission_rate)
  const installing = share(product.technical_installation_fee, product.technical_installation_fee_rate)
  return {
    sales_commission_rate: selling.rate,
    sales_commission_amount: selling.amount,
    sales_employee_id: employee_id,
    sales_employee_name: employee_name,
    technical_installation_fee_rate: installing.rate,
    technical_installation_fee: installing.amount,
    technical_erector_id: product.technical_erector_id,
    technical_erector_name: product.technical_erector_name,
  }
}

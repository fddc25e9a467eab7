import { callService } from '@/common/serviceClient'
import { MemberServiceUrl } from '@/shared/services'

/** The shops in which the user serves members, and the one that entries start with. Nobody has more than a hundred. */
export async function loadShops() {
  const reply = await callService(MemberServiceUrl, 'SelectProject', {
    is_shop: 1,
    pageSize: 100,
    pageIndex: 1,
  })
  const shops = reply?.ProjectList ?? []
  return { shops, usual: shops.find(({ is_default }) => is_default === 1) }
}

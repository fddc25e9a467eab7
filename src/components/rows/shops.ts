import { callService } from '@/common/serviceClient'
import { MemberServiceUrl } from '@/shared/services'

/**
 * Loads the shops in which the user serves members, at most 100. `defaultShop` is undefined if the user has no default shop.
 * If the request fails, `shops` is empty.
 */
export async function loadShops() {
  const reply = await callService(MemberServiceUrl, 'SelectProject', {
    is_shop: 1,
    pageSize: 100,
    pageIndex: 1,
  })
  const shops = reply?.ProjectList ?? []
  return { shops, defaultShop: shops.find(({ is_default }) => is_default === 1) }
}

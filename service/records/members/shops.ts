import { userTypes } from '../../../src/shared/users'
import type { Context } from '../../actions'
import { type Book, type User, int, idOf, defineKind, rows, isAdministrator } from '../../core'
import { type Project, project } from '../masterData/projects'

// A shop is a project that serves members (`is_shop`). The shop rights of a user say in which shops he works.

const shopRights = defineKind(
  'shopRights',
  {
    /** Id of the user. */
    account: int,
    /** The user has access to all shops, whatever `shops` contains. */
    is_shop_manager: int,
    shops: rows({ id: idOf('project', { isWeak: true }) }),
    /** Default shop of new entries. 0 is none. */
    default_shop: idOf('project', { isWeak: true }),
  },
  { title: '门店权限', dataset: 'member', module: 'shop_authority', relation_id: 'account' },
)

/** Returns the shop rights of a user. Creates them without any shop if he has none yet. */
export const getShopRights = (book: Book, userId: number) =>
  book.withHiddenRecords.getOrCreate(shopRights, { account: userId })

/** Returns the shop rights of all users in the book. Users without a record are missing. */
export const shopRightsByUserId = (book: Book) =>
  new Map(book.withHiddenRecords.all(shopRights).map((rights) => [rights.account, rights]))

/** Returns whether a user works in all shops: the administrator (`user_type` 1) and shop managers. */
export const canAccessAllShops = ({ user_type }: User, rights?: { is_shop_manager: number }) =>
  user_type === userTypes.administrator || rights?.is_shop_manager === 1

/**
 * Changes in which shops a user works. Missing fields stay unchanged.
 * - `shops`: ids of all his shops.
 * - `is_shop_manager`: '1' gives him access to every shop.
 * - `default_shop`: id of his default shop, which is also added to his shops. It is cleared if he loses access to this shop.
 */
export function saveShopRights(
  book: Book,
  user: User,
  changes: { shops?: number[]; is_shop_manager?: string; default_shop?: number },
): void {
  const old = getShopRights(book, user.id)
  const shopIds = new Set(changes.shops ?? old.shops.map(({ id }) => id))
  if (changes.default_shop) shopIds.add(changes.default_shop)
  const is_shop_manager = Number(changes.is_shop_manager ?? old.is_shop_manager)
  const canKeepDefault = canAccessAllShops(user, { is_shop_manager }) || shopIds.has(old.default_shop)
  const default_shop = changes.default_shop ?? (canKeepDefault ? old.default_shop : 0)
  const shops = [...shopIds].map((id) => ({ id }))
  book.save(shopRights, { is_shop_manager, default_shop, shops }, old.id)
}

/** Gives the signed-in user access to a shop that he has just created. */
export function grantNewShop({ book, user }: Context, shopId: number): void {
  const { id: rightsId, shops } = getShopRights(book, user.id)
  book.withHiddenRecords.patch(shopRights, rightsId, { shops: [...shops, { id: shopId }] })
}

/** Returns the ids of the shops that the signed-in user can access, or undefined if he can access all shops. */
export function accessibleShopIds({ book, user }: Pick<Context, 'book' | 'user'>): number[] | undefined {
  if (isAdministrator(user)) return
  const rights = getShopRights(book, user.id)
  return canAccessAllShops(user, rights) ? undefined : rights.shops.map(({ id }) => id)
}

/** Returns all shops of the book that the user can see, in their order. */
export const allShops = (book: Book): Project[] =>
  book.all(project, { where: { is_shop: 1 }, order: 'sort_id' })

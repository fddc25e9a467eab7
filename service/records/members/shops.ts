import type { Context } from '../../actions'
import { type Book, type User, int, idOf, defineKind, rows } from '../../core'
import { type Project, project } from '../basics/projects'

// A shop is a project in which members are served. Who works in which, each user's rights in the book say.

const shopRights = defineKind(
  'shopRights',
  {
    /** Whose they are. */
    account: int,
    /** Works in every shop, without holding any. */
    is_shop_manager: int,
    shops: rows({ id: idOf('project', { isWeak: true }) }),
    /** The shop that new entries start with. */
    default_shop: idOf('project', { isWeak: true }),
  },
  { title: '门店权限', dataset: 'member', module: 'shop_authority', relation_id: 'account' },
)

/** The rights of one user. Nobody holds a shop until he is given one. */
export const shopRightsOf = (book: Book, account: number) =>
  book.unrestricted.getOrCreate(shopRights, { account })

/** The same of all who have any, by their ids. */
export const allShopRights = (book: Book) =>
  new Map(book.unrestricted.all(shopRights).map((rights) => [rights.account, rights]))

export const worksEverywhere = ({ user_type }: User, rights?: { is_shop_manager: number }) =>
  user_type === 1 || rights?.is_shop_manager === 1

/** A default is a shop that the user works in: who is given one holds it, and who loses it has none. */
export function saveShopRights(
  book: Book,
  account: User,
  { shops, ...given }: { shops?: number[]; is_shop_manager?: string; default_shop?: number },
): void {
  const old = shopRightsOf(book, account.id)
  const held = new Set(shops ?? old.shops.map(({ id }) => id))
  if (given.default_shop) held.add(given.default_shop)
  const next = { is_shop_manager: old.is_shop_manager, ...given }
  const stays = worksEverywhere(account, { is_shop_manager: Number(next.is_shop_manager) })
  const default_shop = next.default_shop ?? (stays || held.has(old.default_shop) ? old.default_shop : 0)
  book.save(shopRights, { ...next, default_shop, shops: [...held].map((id) => ({ id })) }, old.id)
}

/** Whoever adds a shop works in it. */
export function keepShop({ book, user }: Context, id: number): void {
  const { id: rights, shops } = shopRightsOf(book, user.id)
  book.unrestricted.patch(shopRights, rights, { shops: [...shops, { id }] })
}

/** Which shops somebody works in, as a criterion of their ids: any, or those that he holds. */
export function shopsOf({ book, user }: Pick<Context, 'book' | 'user'>): number[] | undefined {
  if (user.user_type === 1) return
  const rights = shopRightsOf(book, user.id)
  return worksEverywhere(user, rights) ? undefined : rights.shops.map(({ id }) => id)
}

/** All shops of the book. */
export const allShops = (book: Book): Project[] =>
  book.all(project, { where: { is_shop: 1 }, order: 'sort_id' })

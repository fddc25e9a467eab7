import { type Actions, type Context, signedInAction, actionWithRight } from '../../actions'
import { type User, parseList, user as users } from '../../core'
import { project } from '../../records/basics/projects'
import {
  allShopRights,
  allShops,
  saveShopRights,
  shopRightsOf,
  shopsOf,
  worksEverywhere,
} from '../../records/members/shops'

// Who works in which shop, and in which everybody starts.

const account = ({ company }: Context, id: string | undefined): User => company.get(users, id)

export const MemberService = {
  /** The shops in which the user serves members. Who has only one starts with it. */
  SelectProject: signedInAction((page, context) => {
    const { book, user } = context
    const where = { is_shop: 1, is_enabled: 1, id: shopsOf(context) }
    const { rows, count } = book.list(project, { where, order: 'sort_id', page })
    const { default_shop } = shopRightsOf(book, user.id)
    return {
      ProjectList: rows.map(({ id, project_name }) => ({
        id,
        project_name,
        is_default: id === default_shop || count === 1 ? 1 : 0,
        /** Nobody has chosen it: it is the only one. */
        is_only: count === 1 && id !== default_shop ? 1 : 0,
      })),
      RecordCount: count,
    }
  }),

  GetUserList: actionWithRight('shop_authority.show', (page, { book, company }) => {
    const { rows, count } = company.list(users, { order: 'id', page })
    const [rights, all] = [allShopRights(book), allShops(book).map(({ id }) => id)]
    return {
      UserList: rows.map((each) => {
        const own = rights.get(each.id)
        const everywhere = worksEverywhere(each, own)
        return {
          id: each.id,
          user_name: each.user_name,
          real_name: each.real_name,
          is_lock: each.is_lock,
          project_count: everywhere
            ? all.length
            : (own?.shops.filter(({ id }) => all.includes(id)).length ?? 0),
          is_shop_manager: everywhere ? 1 : 0,
          // 2: an administrator works everywhere anyway.
          role_type: each.user_type === 1 ? 2 : 1,
        }
      }),
      RecordCount: count,
    }
  }),

  GetUserInfo: actionWithRight('shop_authority.show', ({ id }, context) => {
    const { book } = context
    const rights = shopRightsOf(book, account(context, id).id)
    const shops = allShops(book)
    const held = new Set(rights.shops.map((shop) => shop.id))
    const byDefault = shops.find((shop) => shop.id === rights.default_shop)
    return {
      UserInfo: {
        id: rights.id,
        revision: rights.revision,
        is_shop_manager: rights.is_shop_manager,
        project_list: shops.map(({ id: shop, project_name }) => ({
          id: shop,
          project_name,
          is_checked: held.has(shop) ? 1 : 0,
        })),
        project_id_default: byDefault?.id ?? 0,
        project_name_default: byDefault?.project_name ?? '',
      },
    }
  }),

  SaveShopAuthority: actionWithRight(
    'shop_authority.edit',
    ({ id, is_shop_manager, project_list }, context) => {
      const shops = parseList(project_list ?? '', 'project_list')
        .filter(({ is_checked }) => Number(is_checked) === 1)
        .map((shop) => Number(shop.id))
      saveShopRights(context.book, account(context, id), { is_shop_manager, shops })
    },
  ),

  SaveShopDefault: actionWithRight('shop_authority.edit', ({ id, project_id }, context) => {
    saveShopRights(context.book, account(context, id), { default_shop: Number(project_id) || 0 })
  }),
} satisfies Actions

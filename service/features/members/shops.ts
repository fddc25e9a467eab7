import { roleTypes } from '../../../src/shared/users'
import { type Actions, type Context, signedInAction, actionWithRight } from '../../actions'
import { type User, parseList, user as users, isAdministrator } from '../../core'
import { project } from '../../records/masterData/projects'
import {
  shopRightsByUserId,
  allShops,
  saveShopRights,
  getShopRights,
  accessibleShopIds,
  canAccessAllShops,
} from '../../records/members/shops'

// Service actions for the shops in which users work, and for their default shops.

const getUser = ({ company }: Context, id: string | undefined): User => company.get(users, id)

export const MemberService = {
  /** Lists the enabled shops of the signed-in user. His only shop is also his default. */
  SelectProject: signedInAction((page, context) => {
    const { book, user } = context
    const where = { is_shop: 1, is_enabled: 1, id: accessibleShopIds(context) }
    const { rows, count } = book.list(project, { where, order: 'sort_id', page })
    const { default_shop } = getShopRights(book, user.id)
    return {
      ProjectList: rows.map(({ id, project_name }) => ({
        id,
        project_name,
        is_default: id === default_shop || count === 1 ? 1 : 0,
        /** 1: it is the default only because there is no other shop. */
        is_only: count === 1 && id !== default_shop ? 1 : 0,
      })),
      RecordCount: count,
    }
  }),

  GetUserList: actionWithRight('shop_authority.show', (page, { book, company }) => {
    const { rows, count } = company.list(users, { order: 'id', page })
    const [rightsByUserId, shopIds] = [shopRightsByUserId(book), allShops(book).map(({ id }) => id)]
    return {
      UserList: rows.map((account) => {
        const rights = rightsByUserId.get(account.id)
        const hasAllShops = canAccessAllShops(account, rights)
        const ownShops = rights?.shops.filter(({ id }) => shopIds.includes(id)) ?? []
        return {
          id: account.id,
          user_name: account.user_name,
          real_name: account.real_name,
          is_lock: account.is_lock,
          project_count: hasAllShops ? shopIds.length : ownShops.length,
          is_shop_manager: hasAllShops ? 1 : 0,
          // The shop rights of an administrator can't be changed, since he has access to all shops.
          role_type: isAdministrator(account) ? roleTypes.fixed : roleTypes.editable,
        }
      }),
      RecordCount: count,
    }
  }),

  GetUserInfo: actionWithRight('shop_authority.show', ({ id }, context) => {
    const { book } = context
    const rights = getShopRights(book, getUser(context, id).id)
    const shops = allShops(book)
    const userShopIds = new Set(rights.shops.map((shop) => shop.id))
    const defaultShop = shops.find((shop) => shop.id === rights.default_shop)
    return {
      UserInfo: {
        id: rights.id,
        revision: rights.revision,
        is_shop_manager: rights.is_shop_manager,
        project_list: shops.map(({ id: shop, project_name }) => ({
          id: shop,
          project_name,
          is_checked: userShopIds.has(shop) ? 1 : 0,
        })),
        project_id_default: defaultShop?.id ?? 0,
        project_name_default: defaultShop?.project_name ?? '',
      },
    }
  }),

  SaveShopAuthority: actionWithRight(
    'shop_authority.edit',
    ({ id, is_shop_manager, project_list }, context) => {
      const shops = parseList(project_list ?? '', 'project_list')
        .filter(({ is_checked }) => Number(is_checked) === 1)
        .map((shop) => Number(shop.id))
      saveShopRights(context.book, getUser(context, id), { is_shop_manager, shops })
    },
  ),

  SaveShopDefault: actionWithRight('shop_authority.edit', ({ id, project_id }, context) => {
    saveShopRights(context.book, getUser(context, id), { default_shop: Number(project_id) || 0 })
  }),
} satisfies Actions

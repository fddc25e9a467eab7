import { type HomeTile, defaultTiles } from '@/common/functionCodes'

/** A tile of the home grid as its editor and its picker hand it to each other. */
export interface Tile extends HomeTile {
  icon: string
}
export const tileOf = ({ module_id, module_name }: HomeTile): Tile => ({
  module_id,
  module_name,
  icon: `/static/home_icon/${module_id}.png`,
})

/** What everybody starts with. */
export const firstTiles = () => defaultTiles.map(tileOf)

/** The home tab has room for so many. */
export const mostTiles = 19
export const wrongCount = (count: number) =>
  count > mostTiles ? `选择数量不能超过${mostTiles}个` : count < 1 && '选择数量不能小于1个'

import { type HomeTile, defaultTiles } from '@/common/functionCodes'

/** A tile of the home grid with its icon. The editor and the picker exchange tiles in the storage (`home_module`). */
export interface Tile extends HomeTile {
  icon: string
}
/** Converts a stored tile of the home grid into one with an icon. */
export const toTile = ({ module_id, module_name }: HomeTile): Tile => ({
  module_id,
  module_name,
  icon: `/static/home_icon/${module_id}.png`,
})

/** Returns the tiles of a new user. */
export const getDefaultTiles = () => defaultTiles.map(toTile)

/** Maximum number of tiles on the home tab. */
export const maxTiles = 19
/** Returns a message if the user has selected too many tiles or none; otherwise false. */
export const tileCountError = (count: number) =>
  count > maxTiles ? `选择数量不能超过${maxTiles}个` : count < 1 && '选择数量不能小于1个'

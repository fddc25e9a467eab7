import { computed, reactive, watch } from 'vue'
import { numFilter } from '@/common/numbers'

type Code = number | string

/** One of the ways in which a sum is paid: so much as somebody types, and no more than there is of it. */
export interface Way {
  /** How much there is; nothing for money from outside, which knows no limit. */
  holds?: () => unknown
  /** What one of it pays, where it isn't money: a point. */
  worth?: () => unknown
}

const number = (value: unknown) => Number(value) || 0

export interface Ways<Name extends string> {
  typed: Record<Name, Code>
  /** The most that can be typed, in yuan or in points. */
  most: (name: Name) => number
  /** What an amount pays. */
  pays: (name: Name) => number
  /** What nothing pays yet. */
  left: number
  /** Takes as much as there is, and as is needed. */
  take: (name: Name) => void
}

/**
 * Shares a sum among several typed amounts. Each is held to what it has, and to what the others leave of the sum: the
 * one that was typed first keeps its value. The boxes hold them while they are typed:
 *
 *     <AmountRow v-model="ways.typed.advance" :max="ways.most('advance')" />
 */
export function useWays<Name extends string>(
  sum: () => unknown,
  all: Record<Name, Way>,
  typed: Record<Name, Code>,
): Ways<Name> {
  const names = Object.keys(all) as Name[]
  const worth = (name: Name) => (all[name].worth ? number(all[name].worth()) : 1)
  const comesTo = (name: Name) => numFilter(Math.max(0, number(typed[name])) * worth(name))
  /** What the others leave of the sum. */
  const room = (name: Name) =>
    names.reduce(
      (left, other) => (other === name ? left : Math.max(0, numFilter(left - comesTo(other)))),
      number(sum()),
    )

  function most(name: Name): number {
    const { holds } = all[name]
    const enough = worth(name) > 0 ? numFilter(room(name) / worth(name)) : 0
    return holds ? Math.max(0, Math.min(enough, numFilter(number(holds())))) : enough
  }
  /** Points are counted by the hundredth, which may come to a little more than is left. */
  const pays = (name: Name) => Math.min(comesTo(name), room(name))

  const ways = reactive({
    typed,
    most,
    pays,
    left: computed((): number => numFilter(names.reduce((left, name) => left - pays(name), number(sum())))),
    take: (name: Name) => void (typed[name] = most(name)),
  }) as Ways<Name>
  for (const name of names)
    watch(
      () => all[name].holds?.(),
      () => number(typed[name]) > most(name) && ways.take(name),
    )
  return ways
}

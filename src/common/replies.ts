import type { Rooms } from './rooms'

// What the services reply is known from their actions: a wrong service, action or field doesn't compile. Where only the
// running app knows which one it asks, anything goes.

type ServiceOf<Address> = Address extends `${string}/${infer Service}.ashx` ? Service : never
type ActionsOf<Address> =
  ServiceOf<Address> extends infer Service extends keyof Rooms ? Rooms[Service] : unknown

type KeyOf<T> = T extends unknown ? keyof T : never
type ValueOf<T, Name> = T extends unknown ? (Name extends keyof T ? T[Name] : never) : never
/**
 * The names in a reply are known, those of one case as well as those of another. What stands there may arrive as a
 * number or as a text.
 */
type Named<T> = 0 extends 1 & T
  ? any
  : [T] extends [never]
    ? any
    : [T] extends [readonly unknown[]]
      ? Named<T[number]>[]
      : [T] extends [object]
        ? { [Name in KeyOf<T>]: Named<NonNullable<ValueOf<T, Name>>> }
        : any

type Merged<T> = [T] extends [never] ? never : Named<T>

/** An action's name, or what the compiler says of one that isn't there. */
export type Known<Address extends string, Action extends string> = string extends Address | Action
  ? Action
  : Action extends keyof ActionsOf<Address>
    ? Action
    : `${ServiceOf<Address>} has no action ${Action}`

/** What an action replies. */
export type ReplyOf<Address extends string, Action extends string> = string extends Address | Action
  ? any
  : ActionsOf<Address>[Action & keyof ActionsOf<Address>] extends (...all: never) => infer Reply
    ? [Reply] extends [void]
      ? {}
      : Named<Exclude<Reply, void>>
    : never

/** A field of that reply, such as its record; without a name the whole of it. */
export type PartOf<Address extends string, Action extends string, Name extends string> = string extends Name
  ? any
  : [Name] extends ['']
    ? ReplyOf<Address, Action>
    : Merged<ValueOf<ReplyOf<Address, Action>, Name>>

/** Its name, or what the compiler says of one that isn't there. */
export type KnownPart<Address extends string, Action extends string, Name extends string> = string extends
  Address | Action | Name
  ? Name
  : [PartOf<Address, Action, Name>] extends [never]
    ? `${Action} replies no ${Name}`
    : Name

/** A row of a list in that reply. */
export type RowOf<Address extends string, Action extends string, Rows extends string> =
  PartOf<Address, Action, Rows> extends (infer Row)[] ? Row : any

/**
 * A record in that reply, or as much of it as somebody needs: its own fields are known, what stands in them may be
 * anything, and it may list any other records.
 */
export type RecordOf<Address extends string, Action extends string, Name extends string> = {
  [Field in keyof PartOf<Address, Action, Name>]?: any
} & { [list: `${string}_list`]: any }

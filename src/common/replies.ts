import type { FeatureModules, RemoteField } from './featureModules'

// Types of the service's replies, derived from the code of its actions. A wrong service, action or field doesn't compile. If
// the action is only known at run time, the reply has the type `any`.

type ServiceOf<Address> = Address extends `${string}/${infer Service}.ashx` ? Service : never
type ActionsOf<Address> =
  ServiceOf<Address> extends infer Service extends keyof FeatureModules ? FeatureModules[Service] : unknown

type KeyOf<T> = T extends unknown ? keyof T : never
type ValueOf<T, Name> = T extends unknown ? (Name extends keyof T ? T[Name] : never) : never
/**
 * The type of a reply, or of a part of it, as `normalizeReplyField` leaves it: switches are numbers, and null is replaced.
 * Merges the fields of a union. Fields that only the local service sends may be undefined.
 */
type Normalized<T> = 0 extends 1 & T
  ? any
  : [T] extends [never]
    ? any
    : [T] extends [readonly unknown[]]
      ? Normalized<T[number]>[]
      : [T] extends [object]
        ? {
            [Name in KeyOf<T>]:
              | NormalizedField<Name, NonNullable<ValueOf<T, Name>>>
              | (Name extends RemoteField ? never : undefined)
          }
        : T
type NormalizedField<Name, T> = Name extends 'action_list'
  ? Record<KeyOf<T>, number>
  : Name extends `${string}_cn` // a text, as in `is_read_cn`
    ? T
    : Name extends `is_${string}` | `allow_${string}`
      ? number
      : Normalized<T>

type Merged<T> = [T] extends [never] ? never : Normalized<T>

/** The name of an action. A wrong name gives a type whose text the compiler shows as the error. */
export type ActionName<Address extends string, Action extends string> = string extends Address | Action
  ? Action
  : Action extends keyof ActionsOf<Address>
    ? Action
    : `${ServiceOf<Address>} has no action ${Action}`

/** The reply to an action. */
export type ReplyOf<Address extends string, Action extends string> = string extends Address | Action
  ? any
  : ActionsOf<Address>[Action & keyof ActionsOf<Address>] extends (...all: never) => infer Reply
    ? [Reply] extends [void]
      ? {}
      : Normalized<Exclude<Reply, void>>
    : never

/** A field of the reply to an action, such as the record. Without a name, the whole reply. */
export type ReplyFieldOf<
  Address extends string,
  Action extends string,
  Name extends string,
> = string extends Name
  ? any
  : [Name] extends ['']
    ? ReplyOf<Address, Action>
    : Merged<ValueOf<ReplyOf<Address, Action>, Name>>

/** The name of a field in the reply. A wrong name gives a type whose text the compiler shows as the error. */
export type ReplyFieldName<
  Address extends string,
  Action extends string,
  Name extends string,
> = string extends Address | Action | Name
  ? Name
  : [ReplyFieldOf<Address, Action, Name>] extends [never]
    ? `${Action} replies no ${Name}`
    : Name

/** A row of a list in the reply to an action. */
export type RowOf<Address extends string, Action extends string, Rows extends string> =
  ReplyFieldOf<Address, Action, Rows> extends (infer Row)[] ? Row : any

/**
 * A record in the reply to an action, for functions that need only some of its fields. Field names are checked, values are
 * `any`, and further lists (`…_list`) are allowed.
 */
export type RecordOf<Address extends string, Action extends string, Name extends string> = {
  [Field in keyof ReplyFieldOf<Address, Action, Name>]?: any
} & { [list: `${string}_list`]: any }

import { reactive } from 'vue'
import type { Flag } from '@/shared/flagNames'
import { raiseFlags } from '@/common/flags'
import { possiblyLostSaves } from '@/common/pendingSaves'
import type { ActionName, ReplyOf } from '@/common/replies'
import type { SuccessReply, CallOptions, Fields, IdempotencyState, Reply } from '@/common/serviceClient'
import { confirm, toast, toastSuccess } from '@/shell/messages'
import { autoClosePage, rerunShowHooks, topPage, useWhenShown, useTimeout, usePage } from '@/shell/pages'
import { askChange } from '../record/revisions'
import { maySend } from './lostSaves'
import { pointOut } from './pointOut'

/**
 * A condition that stops the save, and what the user is told (or a step in its place). A function runs only when those
 * before it hold.
 */
export type Check = [failed: unknown, told: string | (() => unknown)] | (() => string | false | undefined)

/** Whether one of the checks failed: the first that did tells the user. */
export function stopped(checks: Check[]) {
  for (const check of checks) {
    const [failed, told] = typeof check === 'function' ? ([true, check()] as const) : check
    if (!failed || !told) continue
    if (typeof told === 'function') told()
    else {
      toast(told)
      pointOut(told)
    }
    return true
  }
  return false
}

export interface SaveOptions<Address extends string = string, Action extends string = string> extends Pick<
  CallOptions,
  'session' | 'via' | 'refused' | 'failed'
> {
  /** In order; the first failure stops the save with its text. */
  checks?: () => Check[]
  service: Address
  action: ActionName<Address, Action> | (() => ActionName<Address, Action>)
  fields?: () => Fields
  /** What one of a form's saves sends besides: `save.run({ besides: { status: 1 } })`. */
  besides?: Fields
  /** The reload flags that a success raises. */
  flags?: Flag[] | (() => Flag[])
  /** What else changes at once with a success. */
  saved?: (reply: SuccessReply<ReplyOf<Address, Action>>) => void
  /** What a success tells the user. */
  done?: string | (() => string)
  doneMs?: number
  /** How many pages close after a success; or what comes instead, the form being open again. Not for a page that was left. */
  then?: number | ((reply: SuccessReply<ReplyOf<Address, Action>>) => unknown)
  /** How long the page stays before that: 2 seconds before it closes, no time before anything else. */
  delay?: number
}

const value = <T extends string | string[] | undefined>(option: T | (() => T)) =>
  typeof option === 'function' ? option() : option

/** The save itself. What `run` is given stands in the place of the options of the same names. */
interface Save<Address extends string, Action extends string> {
  busy: boolean
  run: <To extends string = Address, Other extends string = Action>(
    changes?: Partial<SaveOptions<To, Other>>,
  ) => Promise<void>
  /** Deletes what the page edits, by the action and fields given, once the user has confirmed it. */
  remove: <To extends string = Address, Other extends string = Action>(
    changes: Partial<SaveOptions<To, Other>>,
    question?: string,
  ) => Promise<void>
  release: () => void
}

/**
 * A change that a page sends to a service: the save step of a form, an operation on a record. It runs once:
 * the button stays locked from the tap until the page has gone. What follows waits until the page is in front, and
 * dies with a page that the user left by hand.
 */
export function useSave<Address extends string, Action extends string>(
  defaults: SaveOptions<Address, Action>,
): Save<Address, Action>
export function useSave(defaults: SaveOptions): Save<string, string> {
  const page = usePage()
  const later = useTimeout()
  const inFront = useWhenShown()
  const once: IdempotencyState = {}
  const save = reactive({ busy: false, run, remove, release: () => void (save.busy = false) })

  async function run(changes: Partial<SaveOptions> = {}) {
    const options = { ...defaults, ...changes }
    if (save.busy) return
    if (stopped(options.checks?.() ?? [])) return
    save.busy = true
    once.flags = value(options.flags)
    let reply: Reply | null = null
    const doubtful = options.session !== false && (once.isReplyLost || possiblyLostSaves().length > 0)
    try {
      if (!doubtful || (await maySend(once, () => run(changes))))
        reply = await askChange(
          page,
          options.service,
          value(options.action),
          { ...options.fields?.(), ...options.besides },
          {
            overlay: true,
            idempotency: once,
            session: options.session,
            via: options.via,
            refused: options.refused,
            failed: options.failed,
          },
        )
    } finally {
      if (!reply) save.release()
    }
    if (reply) succeed(options, reply)
  }

  function succeed(options: SaveOptions, reply: Reply) {
    const { then = 1 } = options
    const closes = typeof then === 'number'
    const follow = () => {
      if (closes) return autoClosePage(then)
      save.release()
      then(reply)
    }
    later(options.delay ?? (closes ? 2000 : 0), () => inFront(follow)) // also should one of the next steps fail
    options.saved?.(reply)
    raiseFlags(...(value(options.flags) ?? []))
    if (topPage() !== page) rerunShowHooks() // the user went on meanwhile, maybe to a list of what has changed
    const done = value(options.done)
    if (done) toastSuccess(done, options.doneMs)
  }

  async function remove(changes: Partial<SaveOptions>, question = '确定删除吗？') {
    if (await confirm(question, { danger: true }))
      await run({ checks: undefined, done: '删除成功', ...changes })
  }
  return save
}

import { reactive } from 'vue'
import type { Flag } from '@/shared/flagNames'
import { raiseReloadFlags } from '@/common/flags'
import { possiblyLostSaves } from '@/common/pendingSaves'
import type { ActionName, ReplyOf } from '@/common/replies'
import type { SuccessReply, CallOptions, Fields, IdempotencyState, Reply } from '@/common/serviceClient'
import { confirm, toast, toastSuccess } from '@/shell/messages'
import { autoClosePage, rerunShowHooks, topPage, useWhenShown, useTimeout, usePage } from '@/shell/pages'
import { callWithConflictCheck } from '../record/revisions'
import { resolveLostSave } from './lostSaves'
import { highlightInvalidRow } from './highlightInvalidRow'

/**
 * A check before a save. Either a pair: if the first value is truthy, the save stops, and the message is shown (or the
 * function runs instead). Or a function that returns an error message; it runs only if all checks before it have passed.
 */
export type SaveCheck =
  [hasFailed: unknown, message: string | (() => unknown)] | (() => string | false | undefined)

/**
 * Runs the checks in order until one fails. Shows the message of the failed check, highlights the form row that it names,
 * and returns true. Returns false if no check fails.
 */
export function showFailedCheck(checks: SaveCheck[]) {
  for (const check of checks) {
    const [hasFailed, message] = typeof check === 'function' ? ([true, check()] as const) : check
    if (!hasFailed || !message) continue
    if (typeof message === 'function') message()
    else {
      toast(message)
      highlightInvalidRow(message)
    }
    return true
  }
  return false
}

export interface SaveOptions<Address extends string = string, Action extends string = string> extends Pick<
  CallOptions,
  'session' | 'via' | 'refused' | 'failed'
> {
  /** Run in order. The first failed check stops the save. */
  checks?: () => SaveCheck[]
  service: Address
  action: ActionName<Address, Action> | (() => ActionName<Address, Action>)
  fields?: () => Fields
  /** Sent in addition to `fields`, if a form has several save buttons: `{ status: taskStates.draft }`. */
  extraFields?: Fields
  /** Reload flags that are raised after a successful save. */
  flags?: Flag[] | (() => Flag[])
  /** Runs right after a successful save, before the page closes. */
  onSaved?: (reply: SuccessReply<ReplyOf<Address, Action>>) => void
  /** Toast after a successful save. */
  successMessage?: string | (() => string)
  messageMs?: number
  /**
   * Number of pages to close after a successful save, 1 by default. A function runs instead, with the form unlocked. Neither
   * happens if the user has left the page meanwhile.
   */
  afterSave?: { closePages: number } | ((reply: SuccessReply<ReplyOf<Address, Action>>) => unknown)
  /** Delay before `afterSave`. By default 2000 if pages are closed, otherwise 0. */
  delayMs?: number
}

const resolveOption = <T extends string | string[] | undefined>(option: T | (() => T)) =>
  typeof option === 'function' ? option() : option

/** What `useSave` returns. Options given to `run` or `remove` replace those given to `useSave`. */
interface Save<Address extends string, Action extends string> {
  isSaving: boolean
  run: <To extends string = Address, Other extends string = Action>(
    changes?: Partial<SaveOptions<To, Other>>,
  ) => Promise<void>
  /** Asks for confirmation, then runs the save with the given delete action, without checks. */
  remove: <To extends string = Address, Other extends string = Action>(
    changes: Partial<SaveOptions<To, Other>>,
    question?: string,
  ) => Promise<void>
  unlock: () => void
}

/**
 * Returns a save for a form or a button.
 * - `save.run()` runs the checks, sends the request, raises the reload flags, shows the success message and closes the page.
 * - `save.remove(options)` asks for confirmation and sends a delete action, without the checks.
 * - `save.isSaving` is true during a save. Further calls are then ignored.
 * The option `onSaved` receives the reply. If the request fails, the page stays open and the user can save again.
 */
export function useSave<Address extends string, Action extends string>(
  defaults: SaveOptions<Address, Action>,
): Save<Address, Action>
export function useSave(defaults: SaveOptions): Save<string, string> {
  const page = usePage()
  const setTimer = useTimeout()
  const whenShown = useWhenShown()
  const idempotency: IdempotencyState = {}
  const save = reactive({ isSaving: false, run, remove, unlock: () => void (save.isSaving = false) })

  async function run(changes: Partial<SaveOptions> = {}) {
    const options = { ...defaults, ...changes }
    if (save.isSaving) return
    const hasFailedCheck = showFailedCheck(options.checks?.() ?? [])
    if (hasFailedCheck) return
    save.isSaving = true
    idempotency.flags = resolveOption(options.flags)
    let reply: Reply | null = null
    const mayHaveLostSaves =
      options.session !== false && (idempotency.isReplyLost || possiblyLostSaves().length > 0)
    try {
      const canSend = !mayHaveLostSaves || (await resolveLostSave(idempotency, () => run(changes)))
      if (canSend)
        reply = await callWithConflictCheck(
          page,
          options.service,
          resolveOption(options.action),
          { ...options.fields?.(), ...options.extraFields },
          {
            overlay: true,
            idempotency,
            session: options.session,
            via: options.via,
            refused: options.refused,
            failed: options.failed,
          },
        )
    } finally {
      if (!reply) save.unlock()
    }
    if (reply) succeed(options, reply)
  }

  function succeed(options: SaveOptions, reply: Reply) {
    const { afterSave = { closePages: 1 } } = options
    const closesPages = typeof afterSave !== 'function'
    const finish = () => {
      if (closesPages) return autoClosePage(afterSave.closePages) // the form stays locked until then
      save.unlock()
      afterSave(reply)
    }
    const defaultDelayMs = closesPages ? 2000 : 0 // so that the user can read the success message
    setTimer(options.delayMs ?? defaultDelayMs, () => whenShown(finish)) // scheduled first, in case a callback below throws
    options.onSaved?.(reply)
    raiseReloadFlags(...(resolveOption(options.flags) ?? []))
    if (topPage() !== page) rerunShowHooks() // the user has opened another page meanwhile, which may list the saved record
    const message = resolveOption(options.successMessage)
    if (message) toastSuccess(message, { ms: options.messageMs })
  }

  async function remove(changes: Partial<SaveOptions>, question = '确定删除吗？') {
    if (await confirm(question, { danger: true }))
      await run({ checks: undefined, successMessage: '删除成功', ...changes })
  }
  return save
}

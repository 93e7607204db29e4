import { debounce } from 'es-toolkit'
import type { Machine } from '../machine/machine'
import type { AccessoryCommands } from './commands'
import type { AccessoryKind, Fan, Purifier } from './records'

export const KINDS: readonly AccessoryKind[] = ['fan', 'purifier']
/** Time in which calls for the list share one run (ms). */
const REFRESH_DELAY = 500

/** Takes over what an accessory has told, if it is still there: an answer may come late. */
export function mergeAccessory(
  machine: Machine,
  kind: AccessoryKind,
  fields: Partial<Fan & Purifier> = {},
  id = machine.info[kind]?.id,
): void {
  const accessory = machine.info[kind]
  if (accessory?.id === id && accessory) machine.update({ [kind]: { ...accessory, ...fields } })
}

/** The list of accessories that belong to a machine, which its dongle keeps. */
export function createAccessoryList(machine: Machine, commands: AccessoryCommands, signal: AbortSignal) {
  const { log } = machine.app
  /** An answer may arrive as a report, too. */
  let isAsked = false

  async function load(): Promise<void> {
    isAsked = true
    const listed = await commands.list().finally(() => {
      isAsked = false
    })
    // A dongle that gives no answer has not said that nothing is there.
    if (!listed) return
    const found = KINDS.flatMap((kind) => listed.findLast((one) => one.kind === kind && one.isConnected) ?? [])
    for (const kind of KINDS) {
      const entry = found.find((one) => one.kind === kind)
      machine.update({ [kind]: entry && { ...machine.info[kind], ...entry } })
    }
    for (const accessory of found) await readDetails(machine, commands, accessory)
  }

  return {
    refresh: shareRuns(() => load().catch((error) => log.error('the accessories were not listed', error)), signal),
    get isAsked() {
      return isAsked
    },
  }
}

export type AccessoryList = ReturnType<typeof createAccessoryList>

/** Asks an accessory how it is set; never fails. */
export const readDetails = (
  machine: Machine,
  commands: AccessoryCommands,
  { kind, id }: { kind: AccessoryKind; id?: string },
): Promise<void> =>
  (kind === 'fan' ? commands.readFan() : commands.readPurifier()).then(
    (details) => mergeAccessory(machine, kind, details, id),
    (error) => machine.app.log.error('an accessory did not answer', kind, error),
  )

/** Calls close together share a run of the task, and end with it, or with the signal. */
function shareRuns(task: () => Promise<void>, signal: AbortSignal): () => Promise<void> {
  const over = new Promise<void>((resolve) => {
    if (signal.aborted) resolve()
    signal.addEventListener('abort', () => resolve(), { once: true })
  })
  let next: { ended: Promise<void>; end: () => void } | undefined
  const run = debounce(
    () => {
      const { end } = next!
      next = undefined
      void task().finally(end)
    },
    REFRESH_DELAY,
    { signal },
  )
  return () => {
    next ??= createEnd(over)
    run()
    return next.ended
  }
}

function createEnd(over: Promise<void>) {
  let end!: () => void
  const ended = new Promise<void>((resolve) => {
    end = resolve
  })
  return { ended: Promise.race([ended, over]), end }
}

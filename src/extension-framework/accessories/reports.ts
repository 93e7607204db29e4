import { debounce, isEqual } from 'es-toolkit'
import { PROCESSING_EVENT } from '@/common/enums'
import { pauseJob } from '../job/job-monitor'
import type { Link } from '../machine/link'
import type { Machine } from '../machine/machine'
import { accessoryCommands, throughMachine, type AccessoryCommands, type Say } from './commands'
import {
  accessoryAlarm,
  FILTERS,
  isWorn,
  numberAfter,
  readList,
  readPurifierReport,
  WORN,
  type AccessoryInfo,
  type AccessoryKind,
  type Fan,
  type Purifier,
} from './records'

/** The accessories of a connected machine. What they say of themselves stands in the machine's info. */
export interface Accessories extends AccessoryCommands {
  /**
   * Asks anew which ones there are, and what they do; never fails. Calls close together share a run, and end with it.
   */
  refresh(): Promise<void>
  /** Keeps what is known of one that is still there. */
  merge(kind: AccessoryKind, fields: Partial<Fan & Purifier>): void
  /** Takes what the machine reports; all that is not about accessories is passed over. */
  read(report: { type: string; info: string }): void
}

const REFRESH_DELAY = 500
const REPORT_DELAY = 800
const LIFE_DELAY = 1000

const KINDS: readonly AccessoryKind[] = ['fan', 'purifier']
/** Kinds of accessories by the names of their boards. */
const BOARD_KINDS: Record<string, readonly AccessoryKind[] | undefined> = {
  pipeline_fan_gd330: ['fan'],
  purifier_gd350_v2: ['purifier'],
  bluetooth_dongle_gr5513: KINDS,
}

export function accessoriesOf(machine: Machine, link: Link, say: Say = throughMachine(link)): Accessories {
  const { host } = machine
  const { closed: signal } = link
  const commands = accessoryCommands(say)
  const held = (): AccessoryInfo => machine.info
  const set = (fields: AccessoryInfo) => machine.update(fields)

  /** Takes over what an accessory has told, if it is still there: an answer may come late. */
  function merge(kind: AccessoryKind, fields: Partial<Fan & Purifier> = {}, id = held()[kind]?.id): void {
    const accessory = held()[kind]
    if (accessory?.id === id && accessory) set({ [kind]: { ...accessory, ...fields } })
  }

  /** An answer may arrive as a report, too. */
  let isListing = false

  async function load(): Promise<void> {
    isListing = true
    const listed = await commands.list().finally(() => {
      isListing = false
    })
    // A dongle that gives no answer has not said that nothing is there.
    if (!listed) return
    const found = KINDS.flatMap((kind) => listed.findLast((one) => one.kind === kind && one.isConnected) ?? [])
    for (const kind of KINDS) {
      const entry = found.find((one) => one.kind === kind)
      set({ [kind]: entry && { ...held()[kind], ...entry } })
    }
    for (const { kind, id } of found)
      await (kind === 'fan' ? commands.readFan() : commands.readPurifier()).then(
        (details) => merge(kind, details, id),
        (error) => host.log.error('an accessory did not answer', kind, error),
      )
  }

  const over = new Promise<void>((resolve) => {
    if (signal.aborted) resolve()
    signal.addEventListener('abort', () => resolve(), { once: true })
  })
  let next: { ended: Promise<void>; end: () => void } | undefined
  const run = debounce(
    () => {
      const { end } = next!
      next = undefined
      load()
        .catch((error) => host.log.error('the accessories were not listed', error))
        .finally(end)
    },
    REFRESH_DELAY,
    { signal },
  )
  function refresh(): Promise<void> {
    if (!next) {
      let end!: () => void
      next = {
        ended: Promise.race([
          new Promise<void>((resolve) => {
            end = resolve
          }),
          over,
        ]),
        end,
      }
    }
    run()
    return next.ended
  }

  const track = (kind: AccessoryKind, status: string) =>
    host.track('connectAccessories', { accessories_SN: held()[kind]?.serialNumber, status, result: 'success' })

  async function followLink(kinds: readonly AccessoryKind[], isLinked: boolean): Promise<void> {
    const [only, isDongle] = kinds
    if (isLinked) await refresh()
    if (!isDongle) track(only, isLinked ? 'connect' : 'disconnect')
    if (!isLinked) set(Object.fromEntries(kinds.map((kind) => [kind, undefined])))
  }

  /** Reads a report of all linked accessories, which some machines send whenever that changes. */
  function readLinks(line: string): void {
    if (isListing) return
    const listed = readList(line.replaceAll('"', '').replace(/^\S+\s*/, ''))
    for (const kind of KINDS) {
      const isLinked = listed.some((one) => one.kind === kind && one.isConnected)
      if (isLinked !== !!held()[kind]?.isConnected) void followLink([kind], isLinked)
    }
  }

  function readFanReport(line: string): void {
    const fault = numberAfter('S', line) ?? 0
    if (!fault) {
      const { id } = held().fan ?? {}
      commands.readFan().then(
        (details) => merge('fan', details, id),
        (error) => host.log.error('the fan did not answer', error),
      )
      return
    }
    const isWorking = machine.info.status === PROCESSING_EVENT.START_PROCESS
    const alarm = accessoryAlarm(`M9064 S${fault}-${isWorking ? 2 : 1}`)
    if (alarm) machine.alarms.raise(isWorking ? { ...alarm, confirmAction: () => void pauseJob(machine) } : alarm)
  }

  /** Filters lose their life slowly: who has been told of one is not told again. */
  const watchLives = debounce(
    (lives: readonly number[]) => {
      const { lives: before } = held().purifier ?? {}
      if (isEqual(lives, before)) return
      const worn = FILTERS.filter((_, index) => isWorn(lives[index]) && !!before && before[index] > WORN)
      if (worn.length) void warnOfFilters(machine, worn)
      merge('purifier', { lives })
    },
    LIFE_DELAY,
    { signal },
  )

  const readPurifierLine = debounce(
    (line: string) => {
      const { gear, lives, faults } = readPurifierReport(line)
      if (gear !== undefined) merge('purifier', { gear })
      for (const fault of faults) machine.alarms.raise(accessoryAlarm(`M9039 ${fault}`)!)
      if (lives.length) watchLives(lives)
    },
    REPORT_DELAY,
    { signal },
  )

  // A lost machine is linked to nothing; what only the application knows of them stays.
  signal.addEventListener('abort', () => {
    if (machine.link === link) for (const kind of KINDS) merge(kind, { isConnected: false })
  })

  return {
    ...commands,
    refresh,
    merge: (kind, fields) => merge(kind, fields),
    read({ type, info }) {
      const [word] = info.split(' ', 1)
      const kinds = BOARD_KINDS[info]
      if (word === 'M9064') readFanReport(info)
      else if (word === 'M9039') readPurifierLine(info)
      else if (word === 'M9098') readLinks(info)
      else if (kinds && (type === 'CONNECT' || type === 'DISCONNECT')) void followLink(kinds, type === 'CONNECT')
    },
  }
}

/** Leads to new filters where there is a shop. */
export async function warnOfFilters({ host }: Machine, filters: readonly string[]): Promise<void> {
  const filter = filters.map((name) => host.text(name)).join(host.language.startsWith('zh') ? '，' : ', ')
  const shop = host.site('/pages/shop/purifier-filters')
  const gotIt = 'device.common.got_it'
  const answer = await host.ask({
    title: 'mobile.common.notice',
    content: 'device.plugin.filterWarning',
    values: { filter },
    ...(shop ? { yes: 'device.plugin.goBuy', no: gotIt } : { yes: gotIt }),
  })
  if (shop && answer === 'yes') await host.native.openWebInApp(shop)
}

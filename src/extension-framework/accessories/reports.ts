import { PROCESSING_EVENT } from '@/common/enums'
import { pauseJob } from '../job/control-job'
import type { Link } from '../machine/link'
import type { Machine } from '../machine/machine'
import { createAccessoryList, KINDS, mergeAccessory, readDetails, type AccessoryList } from './accessory-list'
import { accessoryCommands, throughMachine, type AccessoryCommands, type Say } from './commands'
import { purifierReader } from './purifier-reports'
import { accessoryAlarm, numberAfter, readList, type AccessoryKind, type Fan, type Purifier } from './records'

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

/** Kinds of accessories by the names of their boards. */
const BOARD_KINDS: Record<string, readonly AccessoryKind[] | undefined> = {
  pipeline_fan_gd330: ['fan'],
  purifier_gd350_v2: ['purifier'],
  bluetooth_dongle_gr5513: KINDS,
}

export function accessoriesOf(machine: Machine, link: Link, say: Say = throughMachine(link)): Accessories {
  const { closed: signal } = link
  const commands = accessoryCommands(say)
  const list = createAccessoryList(machine, commands, signal)
  const readPurifierReport = purifierReader(machine, signal)
  // A lost machine is linked to nothing; what only the application knows of them stays.
  signal.addEventListener('abort', () => {
    if (machine.link === link) for (const kind of KINDS) mergeAccessory(machine, kind, { isConnected: false })
  })

  return {
    ...commands,
    refresh: list.refresh,
    merge: (kind, fields) => mergeAccessory(machine, kind, fields),
    read({ type, info }) {
      const [word] = info.split(' ', 1)
      const kinds = BOARD_KINDS[info]
      if (word === 'M9064') readFanReport(machine, commands, info)
      else if (word === 'M9039') readPurifierReport(info)
      else if (word === 'M9098') readLinks(machine, list, info)
      else if (kinds && (type === 'CONNECT' || type === 'DISCONNECT'))
        void followLink(machine, list, kinds, type === 'CONNECT')
    },
  }
}

/** The fan has changed, or has a fault. A fault can pause the job that runs. */
function readFanReport(machine: Machine, commands: AccessoryCommands, line: string): void {
  const fault = numberAfter('S', line) ?? 0
  if (!fault) return void readDetails(machine, commands, { kind: 'fan', id: machine.info.fan?.id })
  const isWorking = machine.info.status === PROCESSING_EVENT.START_PROCESS
  const alarm = accessoryAlarm(`M9064 S${fault}-${isWorking ? 2 : 1}`)
  if (alarm) machine.alarms.raise(isWorking ? { ...alarm, confirmAction: () => void pauseJob(machine) } : alarm)
}

/** Reads a report of all linked accessories, which some machines send whenever that changes. */
function readLinks(machine: Machine, list: AccessoryList, line: string): void {
  if (list.isAsked) return
  const listed = readList(line.replaceAll('"', '').replace(/^\S+\s*/, ''))
  for (const kind of KINDS) {
    const isLinked = listed.some((one) => one.kind === kind && one.isConnected)
    if (isLinked !== !!machine.info[kind]?.isConnected) void followLink(machine, list, [kind], isLinked)
  }
}

/** An accessory was linked or has gone; of a dongle, all that it serves. */
async function followLink(
  machine: Machine,
  list: AccessoryList,
  kinds: readonly AccessoryKind[],
  isLinked: boolean,
): Promise<void> {
  const [only, isDongle] = kinds
  if (isLinked) await list.refresh()
  if (!isDongle) trackLink(machine, only, isLinked ? 'connect' : 'disconnect')
  if (!isLinked) machine.update(Object.fromEntries(kinds.map((kind) => [kind, undefined])))
}

const trackLink = ({ app, info }: Machine, kind: AccessoryKind, status: string) =>
  app.track('connectAccessories', { accessories_SN: info[kind]?.serialNumber, status, result: 'success' })

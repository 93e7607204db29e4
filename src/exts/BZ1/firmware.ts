import { ACCESSORY_BOARDS, ACCESSORY_FIRMWARE_ID, orAborted, sleep, type AccessoryBoard } from '@lathmere/common'
import {
  fieldsOf,
  type CallTable,
  type Driver,
  type FirmwareRules,
  type FirmwareVersion,
  type Link,
} from '@lathmere/framework'
import type { Bz1 } from './info'
import { BOARD_PACKAGES } from './answers'

const [MOTION, LASER, NETWORK] = BOARD_PACKAGES

/** The boards only work together. After the last one the machine leaves its network for a while. */
export const FIRMWARE: FirmwareRules = {
  isSplit: true,
  own: BOARD_PACKAGES,
  settling: { delay: 1000, tries: 90, pause: 2000 },
}

/** Accessories whose versions the machine does not tell: its word that they have taken theirs must do. */
const UNTOLD: readonly string[] = [
  ACCESSORY_FIRMWARE_ID.DuctFan,
  ACCESSORY_FIRMWARE_ID.BigPurifier,
  ACCESSORY_FIRMWARE_ID.BigPurifierBlueModule,
]
const taken = new WeakMap<Bz1, readonly FirmwareVersion[]>()
/** The accessories' packages that a machine has taken, the newest first. */
export const takenBy = (machine: Bz1) => taken.get(machine) ?? []

interface Board {
  /** Folder in which the machine looks for the board's file. */
  folder: string
  /** The number by which the machine is told to install it. */
  code: string
  /** The address of an accessory's board, to which the machine passes the file on. */
  address?: AccessoryBoard['data']
}

const OWN_BOARDS: Readonly<Record<string, Board | undefined>> = {
  [MOTION]: { folder: 'motion_firmware', code: '1' },
  [LASER]: { folder: 'laser_firmware', code: '2' },
  [NETWORK]: { folder: 'network_firmware', code: '3' },
}

function boardFor(id: string): Board {
  const own = OWN_BOARDS[id]
  const accessory = ACCESSORY_BOARDS.find(({ key }) => key === id)
  if (!own && !accessory) throw new Error(`no board for ${id}`)
  if (own) return own
  const { data, params } = accessory!
  // This machine writes to the fan as to the other accessories.
  const way = id === ACCESSORY_FIRMWARE_ID.DuctFan && { offset: '2048', blockLen: '64' }
  return { folder: 'comm_parts_firmware', code: params.burnType, address: { ...data, ...way } }
}

const isTaken = (reply: unknown) => fieldsOf(reply).result === 'ok'

const IN_NETWORK = {
  burn: { url: '/burn', timeout: 3000, read: isTaken },
  passOn: { url: '/parts', timeout: 3000, read: isTaken },
  progress: { url: '/system', params: { action: 'get_upgrade_progress' }, timeout: 3000, read: fieldsOf },
} satisfies CallTable

/** Milliseconds that a machine needs after an upload before it can install the file. */
const REST_AFTER_UPLOAD_MS = 3000
/** Milliseconds between two questions how far a board is. */
const PROGRESS_PAUSE = 5000
/** Number of times that a machine may say that nothing is installed yet. */
const PATIENCE = 10
/** Milliseconds in which a board has installed its file. */
const BURN_LIMIT = 300_000
const DONE = 'A1'
/** Share of the progress when the file is with the machine. */
const SENT = 0.5

interface Way {
  /** Answers whether the machine has begun to install what it was sent for a board. */
  burn(board: Board): Promise<boolean>
  /** Share of the board's file that is installed, where the machine tells it. */
  progress?(): Promise<number>
}

function wayOf(link: Link): Way {
  if (link.kind === 'SERIAL') {
    const { say } = link.calls({ say: {} })
    const nameOf = ({ code, address }: Board) => (address ? `S${code} A${address.machine}` : `S${code}`)
    return { burn: (board) => say({ text: `M811 ${nameOf(board)}` }).then(() => true) }
  }
  const calls = link.calls(IN_NETWORK)
  return {
    burn: ({ code, address }) =>
      address ? calls.passOn({ params: { ...address } }) : calls.burn({ params: { code } }),
    async progress() {
      const { curr_progress: done, total_progress: all } = await calls.progress()
      return Number(done) / Number(all)
    },
  }
}

/** Brings a board its file, and waits until the machine says how it went. */
export function installer(machine: Bz1, link: Link, endUpgrade: () => Promise<unknown>): Driver['install'] {
  const { burn, progress } = wayOf(link)

  /** Ends the burning of a board that does not begin. */
  async function follow(burning: AbortController, onProgress: (share: number) => void): Promise<void> {
    const signal = AbortSignal.any([burning.signal, link.closed])
    for (let misses = 0; progress && !signal.aborted;) {
      const share = await progress().catch(() => undefined)
      if (signal.aborted) return
      if (share === 0 && ++misses === PATIENCE) burning.abort(new Error('the board does not take its file'))
      if (share && share <= 1) onProgress(SENT + share * (1 - SENT))
      await sleep(PROGRESS_PAUSE)
    }
  }

  return async ({ id, version, files: [{ path, md5 }] }, { signal, onProgress }) => {
    const board = boardFor(id)
    const filename = `update/${board.folder}/mcu_firmware.bin`
    const about = new URLSearchParams({ filename, md5 })
    const transfer = { signal, onProgress: (share: number) => onProgress(share * SENT) }
    const reply = await link.upload(path, transfer, { url: `/upload?${about}`, isBare: true, keepAs: filename })
    if (reply?.result === 'fail') return false

    const burning = new AbortController()
    const end = link.next(/^M811 /, AbortSignal.any([signal, burning.signal]), BURN_LIMIT)
    end.catch(() => undefined)
    try {
      await orAborted(sleep(REST_AFTER_UPLOAD_MS), signal)
      if (!(await burn(board))) return false
      void follow(burning, onProgress)
      const [, result, part] = (await end).trim().split(' ')
      if (result !== DONE) throw new Error(`board ${part ?? board.folder}: ${result}`)
      if (UNTOLD.includes(id)) taken.set(machine, [{ contentId: id, contentVersion: version }, ...takenBy(machine)])
      onProgress(1)
    } finally {
      burning.abort()
      await endUpgrade().catch(() => undefined)
    }
  }
}

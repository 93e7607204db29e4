import { sleep } from '@lathmere/common'
import { fieldsOf, type CallTable, type Driver, type FirmwareRules, type Link } from '@lathmere/framework'
import { BOARD_PACKAGES } from './reports'

const [MOTION, LASER, NETWORK] = BOARD_PACKAGES

/** The boards only work together. After the last one the machine leaves its network for a while. */
export const FIRMWARE: FirmwareRules = {
  ...{ isSplit: true, own: BOARD_PACKAGES },
  settling: { delay: 1000, tries: 90, pause: 2000 },
}

/** Where the machine looks for the file of a board, and by which number it is told to install it. */
const BOARDS: Readonly<Record<string, { folder: string; code: string } | undefined>> = {
  [MOTION]: { folder: 'motion_firmware', code: '1' },
  [LASER]: { folder: 'laser_firmware', code: '2' },
  [NETWORK]: { folder: 'network_firmware', code: '3' },
}

const IN_NETWORK = {
  burn: { url: '/burn', timeout: 3000, read: (reply: unknown) => fieldsOf(reply).result === 'ok' },
  progress: { url: '/system', params: { action: 'get_upgrade_progress' }, timeout: 3000, read: fieldsOf },
} satisfies CallTable

const PROGRESS_PAUSE = 3000
const BURN_LIMIT = 300_000
const DONE = 'A1'
/** Of the way, until the file is with the machine. */
const SENT = 0.5

interface Way {
  /** Answers whether the machine has begun to install what it was sent for a board. */
  burn(code: string): Promise<boolean>
  /** Share of the board's file that is installed, where the machine tells it. */
  progress?(): Promise<number>
}

function wayOf(link: Link): Way {
  if (link.kind === 'SERIAL') {
    const { say } = link.calls({ say: {} })
    return { burn: (code) => say({ text: `M811 S${code}` }).then(() => true) }
  }
  const calls = link.calls(IN_NETWORK)
  return {
    burn: (code) => calls.burn({ params: { code } }),
    async progress() {
      const { curr_progress: done, total_progress: all } = await calls.progress()
      return Number(done) / Number(all)
    },
  }
}

/** Brings a board its file, and waits until the machine says how it went. */
export function installer(link: Link, endUpgrade: () => Promise<unknown>): Driver['install'] {
  const { burn, progress } = wayOf(link)

  async function follow(signal: AbortSignal, onProgress: (share: number) => void): Promise<void> {
    while (progress && !signal.aborted) {
      const share = await progress().catch(() => 0)
      if (share > 0 && share <= 1 && !signal.aborted) onProgress(SENT + share * (1 - SENT))
      await sleep(PROGRESS_PAUSE)
    }
  }

  return async ({ id, files: [{ path, md5 }] }, { signal, onProgress }) => {
    const board = BOARDS[id]
    if (!board) throw new Error(`no board for ${id}`)
    const filename = `update/${board.folder}/mcu_firmware.bin`
    const about = new URLSearchParams({ filename, md5 })
    const transfer = { signal, onProgress: (share: number) => onProgress(share * SENT) }
    const reply = await link.upload(path, transfer, { url: `/upload?${about}`, isBare: true, keepAs: filename })
    if (reply?.result === 'fail') return false

    const burnt = new AbortController()
    const end = link.next(/^M811 /, signal, BURN_LIMIT)
    end.catch(() => undefined)
    try {
      if (!(await burn(board.code))) return false
      void follow(AbortSignal.any([burnt.signal, link.closed]), onProgress)
      const [, result, part] = (await end).trim().split(' ')
      if (result !== DONE) throw new Error(`board ${part ?? board.folder}: ${result}`)
      onProgress(1)
    } finally {
      burnt.abort()
      await endUpgrade().catch(() => undefined)
    }
  }
}

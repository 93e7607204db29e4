import { setTimeout as wait } from 'node:timers/promises'
import type { Accessories } from '../accessories/accessories'
import { upgradedVersion } from '../firmware-door'
import type { Bz1Machine } from './bz1-machine'

/** The boards by the numbers with which the machine is told to install them. */
const BOARDS: Record<string, 'motion' | 'laser' | 'network'> = { 1: 'motion', 2: 'laser', 3: 'network' }
/** Air pumps that it passes files on to, by what they are. */
const PUMPS: Record<string, 'old' | 'new'> = { 208: 'old', 210: 'new' }
const FOLDERS = [...Object.values(BOARDS), 'comm_parts']
/** Seconds that a board takes for its file. */
const BURN_TIME = 10
const STEPS = 10

/** Takes new firmware for each of its boards. */
export class BoardUpdates {
  /** The board that does not take what it gets. */
  broken = 'none'
  readonly progress = { curr_progress: 0, total_progress: 0 }
  private readonly files = new Map<string, Buffer>()

  constructor(
    private readonly machine: Bz1Machine,
    private readonly accessories: Accessories,
  ) {}

  /** Keeps a file like "update/motion_firmware/mcu_firmware.bin"; answers false for what is no board's. */
  keep(name: string, bytes: Buffer): boolean {
    const board = FOLDERS.find((each) => name === `update/${each}_firmware/mcu_firmware.bin`)
    if (board) this.files.set(board, bytes)
    return !!board && bytes.length > 0
  }

  burn(code: string): boolean {
    const board = BOARDS[code]
    const file = this.files.get(board)
    if (!file || this.machine.isBusy) return false
    this.files.delete(board)
    void this.write(board, file)
    return true
  }

  /** The file is for an accessory that is plugged in. */
  passOn(accessory: string): boolean {
    const { pumps, isBusy } = this.machine
    const { fan, purifier } = this.accessories
    const pump = PUMPS[accessory]
    const linked = [fan, purifier].find(({ board, isPaired }) => isPaired && board.data.machine === accessory)
    const file = this.files.get('comm_parts')
    if (!file || isBusy || !(pumps[pump] || linked)) return false
    this.files.delete('comm_parts')
    void this.spendTime(file).then(() => {
      if (linked) linked.install(file)
      else pumps[pump] = upgradedVersion(file, pumps[pump])
      this.machine.say('M811 A1 comm_parts')
    })
    return true
  }

  private async spendTime(file: Buffer) {
    const { machine, progress } = this
    progress.total_progress = file.length
    for (let step = 0; step <= STEPS; step++) {
      progress.curr_progress = Math.round((file.length * step) / STEPS)
      await wait((BURN_TIME * 1000) / STEPS / machine.timeFactor)
    }
  }

  private async write(board: 'motion' | 'laser' | 'network', file: Buffer) {
    const { machine } = this
    await this.spendTime(file)
    if (this.broken === board) return machine.say(`M811 A3 ${board}`)
    if (board === 'motion') machine.version = upgradedVersion(file, machine.version)
    else machine.otherBoards[board] = upgradedVersion(file, machine.otherBoards[board])
    machine.say(`M811 A1 ${board}`)
    // With its network the machine is gone for a while.
    if (board === 'network') machine.restart(() => undefined)
  }
}

import type { AccessoryBoard } from '@/common/accessory-boards'
import type { Controls } from '../panel/controls'

/** A thing that is reached over a radio link: it obeys lines of text and tells what has happened to it. */
export class Accessory {
  isOn = true
  isNear = true
  /** Whether it waits to be taken up by a machine; afterwards it belongs to that until it is forgotten. */
  isPairing = true
  isPaired = false
  /** An upgrade that broke off leaves only this: it says no more than that it is there. */
  isInBootLoader = false
  version: string
  readonly serialNumber: string
  /** Tells the machine, by the same words with which it answers. */
  report: (line: string) => void = () => {}

  constructor(
    readonly name: string,
    readonly board: AccessoryBoard,
  ) {
    const { machine, blockID } = board.data
    this.version = `V40.${machine}.001 ${blockID}`
    this.serialNumber = `SIM${machine}0001`
  }

  /** A hardware address, by which the dongle knows it. */
  get id() {
    return `02:00:00:00:${hex(this.board.type)}:01`
  }

  /** The code of the product, which begins with the board's type; that tells the kind. */
  get productCode() {
    return `${hex(this.board.type)}01AB`
  }

  /** What stands behind the command's word in the reply. */
  obey(word: string, _argument: string): string {
    if (word === 'M99') return this.version
    if (word === 'M304') return `"${this.serialNumber}"`
    return 'OK'
  }

  /** A firmware file names its version; without one the build counts on. */
  install(bytes: Buffer) {
    const named = /"version":\s*"V?\d+\.\d+\.(\d+)/.exec(bytes.toString('latin1', 0, 4096))
    this.version = this.version.replace(/(\d+)(?= )/, (build) =>
      String(Number(named?.[1] ?? Number(build) + 1)).padStart(3, '0'),
    )
    this.isInBootLoader = false
  }

  values(): Record<string, string> {
    const state = !this.isOn ? 'off' : this.isPaired ? 'paired' : this.isPairing ? 'waits for a machine' : 'on'
    return { State: this.isInBootLoader ? 'upgrade broken off' : state, Firmware: this.version }
  }

  controls(): Controls {
    return {
      power: {
        label: 'Power',
        get: () => this.isOn,
        set: (on) => {
          this.isOn = on
        },
      },
      near: {
        label: 'In reach',
        get: () => this.isNear,
        set: (on) => {
          this.isNear = on
        },
      },
      pairing: {
        label: 'Pairing',
        get: () => this.isPairing,
        set: (on) => {
          this.isPairing = on
        },
      },
      firmware: {
        label: 'Firmware',
        get: () => !this.isInBootLoader,
        set: (on) => {
          this.isInBootLoader = !on
        },
      },
    }
  }
}

/** An accessory that moves air, by hand or as the machine asks. */
export class Ventilator extends Accessory {
  gear = 2
  isAutomatic = false

  /** "A3" is a gear set by hand, "C-1" lets the machine decide, whose jobs then say "C3". */
  protected changeGear(argument: string) {
    const gear = numberAfter('[ABC]', argument)
    const isManual = argument.startsWith('A')
    if (isManual || gear < 0) this.isAutomatic = !isManual
    if (gear >= 0) this.gear = gear
  }

  override values(): Record<string, string> {
    return { ...super.values(), Gear: `${this.gear}${this.isAutomatic ? ', automatic' : ''}` }
  }
}

const hex = (number: number) => number.toString(16).toUpperCase()

/** The number behind a letter. */
export const numberAfter = (letter: string, text: string) => Number(new RegExp(`${letter}(-?\\d+)`).exec(text)?.[1])

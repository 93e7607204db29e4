import { EventEmitter } from 'eventemitter3'
import {
  ACCESSORY_FIRMWARE_ID,
  ACCESSORY_FIRMWARE_NAMES,
  accessoryAddress,
  type AccessoryBoard,
  boardOf,
  DONGLE,
} from '@/common/accessory-boards'
import { decodeAccessoryFrame, frameSubDeviceCommand } from '@/common/accessory-frame'
import { isText, type Routes } from '../envelope'
import { Accessory } from './accessory'
import { Fan } from './fan'
import { Purifier } from './purifier'

interface AccessoryEvents {
  /** A line that an accessory says unasked. */
  report: (line: string) => void
  /** An accessory has come to the machine or left it; its name is that of its board. */
  link: (type: 'CONNECT' | 'DISCONNECT', board: string) => void
}

const create = (board: AccessoryBoard) => new Accessory(ACCESSORY_FIRMWARE_NAMES[board.key], board)

/** All accessories of one run, and the dongle by which a machine reaches two of them. */
export class Accessories extends EventEmitter<AccessoryEvents> {
  readonly fan = new Fan(
    ACCESSORY_FIRMWARE_NAMES[ACCESSORY_FIRMWARE_ID.DuctFan],
    boardOf(ACCESSORY_FIRMWARE_ID.DuctFan),
  )
  readonly purifier = new Purifier(
    ACCESSORY_FIRMWARE_NAMES[ACCESSORY_FIRMWARE_ID.BigPurifier],
    boardOf(ACCESSORY_FIRMWARE_ID.BigPurifier),
  )
  /** The accessories that only a phone speaks with. */
  readonly others = [
    ACCESSORY_FIRMWARE_ID.AirPump1,
    ACCESSORY_FIRMWARE_ID.AirPump2,
    ACCESSORY_FIRMWARE_ID.ExtinguisherBoxV1_5,
  ].map((key) => create(boardOf(key)))
  readonly all: Accessory[] = [this.fan, this.purifier, ...this.others]
  hasDongle = true
  /** Links of the accessories to the machine, by the names of their boards. */
  private readonly linked = new Map<string, boolean>()
  private readonly boards = { pipeline_fan_gd330: this.fan, purifier_gd350_v2: this.purifier }

  constructor() {
    super()
    for (const accessory of [this.fan, this.purifier])
      accessory.report = (line) => {
        if (this.isLinked(accessory)) this.emit('report', line)
      }
    this.tellLinks()
  }

  /** The versions of those at the machine, by the ids of their packages. */
  get firmware() {
    return [this.fan, this.purifier]
      .filter((accessory) => this.isLinked(accessory))
      .map(({ board, version }) => ({ contentId: board.key, contentVersion: version.slice(1).replace(' ', '.') }))
  }

  /** Answers a frame for one of them; nobody answers for one that is not linked to the machine. */
  answer(frame: Uint8Array): Uint8Array | null {
    const request = decodeAccessoryFrame(frame)
    if (!request || !this.hasDongle) return null
    const isForDongle = request.deviceId === DONGLE.type
    const accessory = [this.fan, this.purifier].find(({ board }) => board.type === request.deviceId)
    if (!isForDongle && (!accessory || !this.isLinked(accessory) || accessory.isInBootLoader)) return null
    return replyTo(request.text, isForDongle ? DONGLE : accessory!.board, (word, argument) =>
      isForDongle ? this.obey(word, argument) : accessory!.obey(word, argument),
    )
  }

  /** Says what has come and gone since the last time. */
  tellLinks() {
    const now = new Map<string, boolean>([['bluetooth_dongle_gr5513', this.hasDongle]])
    for (const [name, accessory] of Object.entries(this.boards)) now.set(name, this.isLinked(accessory))
    for (const [name, isLinked] of now) {
      if (this.linked.size && this.linked.get(name) !== isLinked)
        this.emit('link', isLinked ? 'CONNECT' : 'DISCONNECT', name)
    }
    for (const [name, isLinked] of now) this.linked.set(name, isLinked)
  }

  private isLinked({ isPaired, isOn, isNear }: Accessory) {
    return this.hasDongle && isPaired && isOn && isNear
  }

  /** The dongle's own commands: finds, takes up and forgets the others. */
  private obey(word: string, argument: string): string {
    const named = this.all.find(({ id }) => argument.startsWith(`A${id}`))
    switch (word) {
      case 'M9092':
        return this.list(({ isOn, isNear, isPairing, isPaired }) => isOn && isNear && (isPairing || isPaired)) || 'none'
      case 'M9098':
        return this.list(({ isPaired }) => isPaired)
      case 'M9093':
        if (!named?.isOn || !named.isNear || !(named.isPairing || named.isPaired)) return 'FAIL'
        named.isPaired = true
        named.isPairing = false
        break
      case 'M9097':
        if (!named?.isPaired) return 'FAIL'
        named.isPaired = false
        named.isPairing = true
    }
    // The reply comes first.
    setTimeout(() => this.tellLinks())
    return 'OK'
  }

  private list(isListed: (accessory: Accessory) => boolean) {
    return [this.fan, this.purifier]
      .filter(isListed)
      .map((accessory, index) => [index, accessory.id, accessory.productCode, Number(this.isLinked(accessory))].join())
      .join(';')
  }
}

/** The command's word begins the reply, as all of them do. */
export function replyTo(
  line: string,
  board: { type: number; subType: number },
  obey: (word: string, argument: string) => string,
) {
  const [, word, argument] = /^\s*(\S*)\s*(.*?)\s*$/s.exec(line)!
  return frameSubDeviceCommand([...accessoryAddress(board), ...Buffer.from(`${word} ${obey(word, argument)}`)])
}

/** Machines pass frames on as texts: the body of the request and of its answer. */
export const passageTo = (accessories: Accessories): Routes => ({
  'POST /passthrough': {
    body: { link: ['uart485'], data_b64: isText },
    answer({ body }) {
      const reply = accessories.answer(Buffer.from(body.data_b64, 'base64'))
      return { data_b64: reply ? Buffer.from(reply).toString('base64') : '' }
    },
  },
})

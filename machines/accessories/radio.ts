import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { decodeAccessoryFrame, frameSubDeviceCommand } from '@/common/accessory-frame'
import { readBytes } from '../http'
import { type Accessories, replyTo } from './accessories'
import type { Accessory } from './accessory'

const ANY_DEVICE = 0xff
const PROBE = 0x10
const UPLOAD_STEPS = 20
const STEP_TIME = 60
/** Time between two looks of a link whether the accessory is still there (ms). */
const WATCH_INTERVAL_MS = 200

const isThere = ({ isOn, isNear }: Accessory) => isOn && isNear

/** The link between a phone and one accessory, without a machine; it lasts as long as its request. */
export class Radio {
  private link: { accessory: Accessory } | null = null

  constructor(private readonly accessories: Accessories) {}

  /** Takes the one that was asked for; another one that waits answers in its place when it is not there. */
  async connect(deviceId: number, response: ServerResponse) {
    const there = this.accessories.all.filter(isThere)
    const found = there.find(({ board }) => board.type === deviceId) ?? there.find(({ isPairing }) => isPairing)
    if (!found) return response.writeHead(404).end()
    // A phone may come back before the end of its earlier link was noticed.
    const link = { accessory: found }
    this.link = link
    response.writeHead(200).flushHeaders()
    while (!response.destroyed && isThere(found) && this.link === link) await wait(WATCH_INTERVAL_MS)
    if (this.link === link) this.link = null
    response.end()
  }

  answer(frame: Uint8Array): Uint8Array | null {
    const accessory = this.link?.accessory
    const request = decodeAccessoryFrame(frame)
    if (!accessory || !request) return null
    const { board, isInBootLoader } = accessory
    // A boot loader has zeros where a running accessory has none.
    const isRunning = Number(!isInBootLoader)
    if (frame[2] === PROBE && [ANY_DEVICE, board.type].includes(request.deviceId))
      return frameSubDeviceCommand([board.type, PROBE, isRunning, isRunning])
    if (isInBootLoader || request.deviceId !== board.type) return null
    return replyTo(request.text, board, (word, argument) => accessory.obey(word, argument))
  }

  /** Says line by line how many percent are written; one that is cut off stays in its boot loader. */
  async install(request: IncomingMessage, response: ServerResponse) {
    const { link } = this
    const bytes = await readBytes(request)
    if (!link) return response.writeHead(404).end()
    const { accessory } = link
    accessory.isInBootLoader = true
    for (let step = 1; step <= UPLOAD_STEPS; step++) {
      await wait(STEP_TIME)
      if (this.link !== link) return response.destroy()
      response.write(`${(step * 100) / UPLOAD_STEPS}\n`)
    }
    accessory.install(bytes)
    response.end()
  }
}

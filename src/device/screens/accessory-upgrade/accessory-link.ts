import { decodeAccessoryFrame, frameSubDeviceCommand, stripReplyChars } from '@/common/accessory-frame'
import { sleep } from '@/common/timing'
import { DeApi } from '@/app/services/de-api'

/** An accessory of the maker's catalogue: how it looks, and how a phone speaks with it. */
export interface AccessoryModel {
  contentId: string
  name: string
  picture?: string
  smallPicture?: string
  /** Picture that shows how to make it wait for a phone. */
  connectTipImg?: string
  failTipImg?: string
  deviceError?: string
  deviceID: number
  type: number
  subType: number
  /** Asks for its serial number. */
  snCmd: string
}

/** Limit for an answer, and the time between two questions (ms). */
const ANSWER_TIME = 5000
const PROBE_INTERVAL_MS = 500
const PROBE = [0x10, 0]
const EVERYBODY = 0xff

const sendCommand = (...bytes: number[]) => DeApi.bluetooth.sendCmdData(frameSubDeviceCommand(bytes), ANSWER_TIME)

const askAccessory = async ({ deviceID, type, subType }: AccessoryModel, command: string): Promise<string> => {
  const reply = await sendCommand(deviceID, type, subType, 1, 0, ...new TextEncoder().encode(`${command}\n`))
  return stripReplyChars(decodeAccessoryFrame(Uint8Array.from(reply))?.text ?? '', command.split(' ')[0])
}

/** Another one may have answered in its place. */
export async function isOfModel({ deviceID }: AccessoryModel): Promise<boolean> {
  const reply = await sendCommand(EVERYBODY, ...PROBE)
  return reply.length > 3 && reply[1] === deviceID
}

/** An upgrade that broke off leaves it there, where it knows neither its version nor its number. */
export async function isInBootLoader({ deviceID }: AccessoryModel): Promise<boolean> {
  const reply = await sendCommand(deviceID, ...PROBE)
  return reply.length > 5 && !reply[3] && !reply[4]
}

/** Asks for the version, and for the serial number unless it is known. */
export async function readIdentity(accessory: AccessoryModel, knownNumber: string) {
  const version = await askAccessory(accessory, 'M99')
  if (knownNumber) return { version }
  await sleep(PROBE_INTERVAL_MS)
  const serialNumber = await askAccessory(accessory, accessory.snCmd)
  return { version, serialNumber: serialNumber.replaceAll('"', '') }
}

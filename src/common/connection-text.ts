import { CONNECT_TYPE } from './enums'

/** A machine on its own hotspot always has this address. */
const HOTSPOT = '192.168.40.1'

interface MachineState {
  connected?: boolean
  /** A job waits, runs or is paused. */
  isAtWork?: boolean
  type?: string
  connectIdentity?: string
}

/** What the machine is at, or how it is connected, as a message key. */
export function connectionText({ connected, isAtWork, type, connectIdentity }: MachineState): string {
  if (!connected) return 'ipad.connect.not_connect'
  if (isAtWork) return 'ipad.process.process_processing'
  if (type === CONNECT_TYPE.SERIAL || type === CONNECT_TYPE.USB) return 'device.list.connected'
  return connectIdentity === HOTSPOT ? 'device.list.Hotspot_status' : 'device.list.wifi_status'
}

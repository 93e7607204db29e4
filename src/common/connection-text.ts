import { CONNECT_TYPE } from './enums'

/** A machine on its own hotspot always has this address. */
const HOTSPOT = '192.168.40.1'

interface MachineState {
  connected?: boolean
  type?: string
  connectIdentity?: string
}

/** How the machine is connected, as a message key. */
export function connectionText({ connected, type, connectIdentity }: MachineState): string {
  if (!connected) return 'ipad.connect.not_connect'
  if (type === CONNECT_TYPE.SERIAL || type === CONNECT_TYPE.USB) return 'device.list.connected'
  return connectIdentity === HOTSPOT ? 'device.list.Hotspot_status' : 'device.list.wifi_status'
}

import { CONNECT_TYPE, PROCESSING_EVENT } from './enums'

/** A machine on its own hotspot always has this address. */
const HOTSPOT = '192.168.40.1'

interface MachineState {
  connected?: boolean
  /** State of its work; only jobs are told. */
  status?: string
  type?: string
  connectIdentity?: string
}

const JOB_TEXTS: Partial<Record<string, string>> = {
  [PROCESSING_EVENT.BEFORE_START]: 'ipad.process.process_waiting',
  [PROCESSING_EVENT.HEAT_STARTED]: 'ipad.process.process_processing',
  [PROCESSING_EVENT.START_PROCESS]: 'ipad.process.process_processing',
  [PROCESSING_EVENT.DRAIN]: 'ipad.process.process_processing',
  [PROCESSING_EVENT.PAUSE_PROCESS]: 'ipad.process.process_paused',
}

/** Message key for the state of a machine's job, or for its connection. */
export function connectionText({ connected, status = '', type, connectIdentity }: MachineState): string {
  if (!connected) return 'ipad.connect.not_connect'
  const text = JOB_TEXTS[status]
  if (text) return text
  if (type === CONNECT_TYPE.SERIAL || type === CONNECT_TYPE.USB) return 'device.list.connected'
  return connectIdentity === HOTSPOT ? 'device.list.Hotspot_status' : 'device.list.wifi_status'
}

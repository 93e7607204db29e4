import { SYSTEM_CALLS, type CallTable } from '@lathmere/framework'

const system = (action: string) => ({ url: '/system', params: { action }, timeout: 3000 })

/** Where jobs and frames are sent; the name tells which it is. */
export const JOB_ADDRESS = '/upload?filename=tmp.gcode'

/** What machines in a network are asked besides. */
export const HTTP = {
  /** How many phones and computers are connected. */
  listeners: { ...system('socket_conn_num'), read: Number },
  sendFrame: {
    url: '/upload',
    method: 'post',
    params: { filename: 'frame.gcode' },
    headers: { 'Content-Type': 'multipart/form-data' },
    timeout: 0,
  },
  /** Asked with "S0". "R1" is a refusal; whoever is silent takes it. */
  takesFiles: { line: 'M322', read: (answer: string) => answer !== 'R1' },
  listNetworks: SYSTEM_CALLS.listNetworks,
  log: { url: '/gcode/logs.txt', responseType: 'text', timeout: 60_000, read: String },
} satisfies CallTable

import { fieldsOf, mergeAnswers, versionOf, type Call, type CallTable } from '@lathmere/framework'
import { aboutMachine, CAMERA_PORT, HTTP, isObeyed, isTaken, setting } from '../flatbed/http-api'

/** Jobs that the machine offers without the application, in the order of its answer. */
export const OFFLINE_JOBS = [
  { key: 'redVectorCutting', label: 'device.nl1.cut_red_lines' },
  { key: 'blackBitmapEngraving', label: 'device.nl1.engrave_black' },
  { key: 'blackVectorCutting', label: 'device.nl1.cut_black_lines' },
]

const ownJobs: Call = {
  url: '/getmode',
  responseType: 'text',
  read(reply: unknown) {
    const digits = typeof reply === 'string' ? reply.trim() : ''
    return { offlineSelectKeys: OFFLINE_JOBS.map(({ key }) => key).filter((_, i) => digits[i + 1] === '1') }
  },
}

/** The kinds of jobs as the machine takes them. */
export const modeOf = (keys: readonly string[]): string =>
  '0' + OFFLINE_JOBS.map(({ key }) => (keys.includes(key) ? '1' : '0')).join('')

const blade = (name: string, key: string): Call => ({
  url: '/getconfig',
  params: { key },
  read(reply: unknown) {
    const { result } = fieldsOf(reply)
    return { [name]: result === '' || Number.isNaN(Number(result)) ? undefined : Number(result) }
  },
})

const sayToMachine = (cmd: string) => ({ url: '/cnc/cmd', params: { cmd } })

const JOB_COUNTERS = [
  'offline_finished_number',
  'offline_unfinished_number',
  'online_finished_number',
  'online_unfinished_number',
]

/** Requests that the other flatbeds do not know. */
export const OWN_HTTP = {
  about: {
    list: [
      ...aboutMachine({ versionOf, countsJobs: (counter) => JOB_COUNTERS.includes(counter) }),
      setting('power', '/getlaserpowertype'),
      setting('fillLight', '/getfilllight', (result) => Math.round((Number(result) * 100) / 255)),
      setting('beepEnable', '/getBeepEnable', (result) => String(result) === '1'),
      ownJobs,
      blade('bladeX', 'bladeoffsetx'),
      blade('bladeY', 'bladeoffsety'),
    ],
    read: mergeAnswers,
  },
  wake: { url: '/sleepwakeup', timeout: 5000 },
  status: HTTP.status,
  taskId: { url: '/cnc/status', read: (reply: unknown): string | undefined => fieldsOf(reply).taskId },
  useTool: { url: '/setprintToolType', method: 'post', read: isObeyed },
  /** A short program as the request's body. */
  program: {
    url: '/cnc/data',
    method: 'post',
    params: { action: 'upload', id: '-1', zip: 'false' },
    headers: { 'Content-Type': 'text/plain' },
    timeout: 0,
    read: isTaken,
  },
  keepGrid: {
    url: '/file',
    method: 'post',
    params: { action: 'upload', filename: 'points.json' },
    headers: { 'Content-Type': 'text/plain' },
    timeout: 60_000,
    read: isTaken,
  },
  forgetProgress: sayToMachine('M88 S0'),
  holdHead: { ...sayToMachine('M110 S15'), read: isObeyed },
  freeHead: { ...sayToMachine('M110 S12'), read: isObeyed },
  findHome: { ...sayToMachine('$H'), read: isObeyed },
  isHeadMoving: {
    url: '/peripherystatus',
    params: { action: 'laserhead' },
    responseType: 'text',
    read: (reply: unknown) => String(reply).trim() !== 'normal',
  },
  /** Lights up the bed for a photo. */
  lightUp: sayToMachine('M13 S255 S255'),
  secondsUsed: {
    url: '/cnc/data',
    params: { query: 'progress' },
    read: (reply: unknown) => Number(fieldsOf(reply).time) || 0,
  },
  /** Measures what lies on the bed; of a cylinder also where its top is. */
  measure: {
    url: '/camera',
    port: CAMERA_PORT,
    params: { focus: '0,0,0,0' },
    timeout: 10_000,
    read(reply: unknown) {
      const { measure, y } = fieldsOf(reply)
      const height = measure === '' || measure === null ? NaN : Number(measure)
      if (Number.isNaN(height)) throw new Error('the machine could not measure')
      return { height, y: Number(y) || 0 }
    },
  },
  setFillLight: { url: '/setfilllight', read: isObeyed },
  setBeep: { url: '/setBeepEnable', read: isObeyed },
  setOwnJobs: { url: '/mode', read: isObeyed },
  setBladeBase: { url: '/cnc/cmd', read: isObeyed },
  resetBlade: { url: '/recoveryMotionoffsiteCali', params: { type: 'V' }, read: isObeyed },
  /** The requests for networks, which take texts in base64. */
  readNetwork: { url: '/net/wifi_mode_b64', method: 'post' },
  joinNetwork: { url: '/net/set_wifi_b64', method: 'post' },
  resetCamera: { url: '/recoveryCamCali', read: isObeyed },
} satisfies CallTable

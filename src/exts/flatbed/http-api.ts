import { fieldsOf, mergeAnswers, type Call, type CallTable } from '@lathmere/framework'

/** Port of the camera. */
export const CAMERA_PORT = 8329
/** Milliseconds in which a photo has arrived. */
const PHOTO_LIMIT = 60_000

/** Serial numbers may consist of digits alone. */
const text = <Name extends string>(name: Name) =>
  ({
    responseType: 'text',
    read: (reply: unknown) => ({ [name]: typeof reply === 'string' ? reply.trim() : undefined }),
  }) satisfies Partial<Call>

export const setting = (name: string, url: string, value: (result: unknown) => unknown = Number): Call => ({
  url,
  read(reply: unknown) {
    const { result } = fieldsOf(reply)
    return { [name]: result === undefined ? undefined : value(result) }
  },
})

const hours = (name: string, action: string): Call => ({
  url: '/peripherystatus',
  params: { action },
  read: (reply: unknown) => ({ [name]: Math.round((Number(reply) || 0) / 3600) }),
})

/** Answers that models give each in their own way. */
interface OwnWays {
  versionOf(versions: ReturnType<typeof fieldsOf>): string | undefined
  /** Whether what this counter of the machine counts are jobs. */
  countsJobs(counter: string): boolean
}

/** Asks a machine who it is, and how much it has worked. */
export const aboutMachine = ({ versionOf, countsJobs }: OwnWays): readonly Call[] => [
  { url: '/system', params: { action: 'get_dev_name' }, ...text('name') },
  { url: '/getmachinetype', ...text('snCode') },
  {
    url: '/system',
    params: { action: 'version_v2' },
    read: (reply: unknown) => ({ version: versionOf(fieldsOf(reply)) }),
  },
  hours('standByTime', 'systemworktime'),
  hours('workTime', 'laserworktime'),
  {
    url: '/system',
    params: { action: 'get_task_number' },
    read(reply: unknown) {
      const counts = Object.entries(fieldsOf(reply)).filter(([counter]) => countsJobs(counter))
      return { workTimes: counts.reduce((sum, [, count]) => sum + (Number(count) || 0), 0) }
    },
  },
  setting('purifierTimeout', '/getpurifiercontinue'),
  {
    url: '/net',
    params: { action: 'ifconfig' },
    read(reply: unknown) {
      const { 'wlan0-ip': ip, 'usb0-ip': usbIp, 'eth0-0-ip': ethIp } = fieldsOf(reply)
      return { ip, usbIp, ethIp }
    },
  },
]

/** Uploads are taken only by this word. */
export const isTaken = (reply: unknown): void => {
  if (fieldsOf(reply).result !== 'ok') throw new Error('the machine refused it')
}

/** Commands are answered in many ways; only a refusal is a word of its own. */
export const isObeyed = (reply: unknown): void => {
  if (fieldsOf(reply).result === 'fail') throw new Error('the machine refused it')
}

const NO_JOBS = ['online_official_material_number', 'online_unofficial_material_number']

const ABOUT = [
  ...aboutMachine({
    versionOf: ({ package_version }) => package_version,
    countsJobs: (counter) => !NO_JOBS.includes(counter),
  }),
  setting('purifierCheck', '/getpurifiercheck', (result) => result === 'enable'),
  setting('laserPower', '/getlaserpower'),
]

/** The machines' HTTP interface. */
export const HTTP = {
  about: { list: ABOUT, read: mergeAnswers },
  status: { url: '/cnc/status', read: (reply: unknown) => String(fieldsOf(reply).STATUS ?? '') },
  stop: { url: '/cnc/data', params: { action: 'stop' } },
  pause: { url: '/cnc/data', params: { action: 'pause' } },
  rename: {
    url: '/system',
    method: 'post',
    params: { action: 'set_dev_name' },
    headers: { 'Content-Type': 'text/plain' },
    read: isObeyed,
  },
  setPurifierCheck: { url: '/setpurifiercheck', read: isObeyed },
  setPurifierTimeout: { url: '/setpurifiercontinue', read: isObeyed },
  setLaserPower: { url: '/setlaserpower', read: isObeyed },
  listNetworks: {
    url: '/net',
    params: { action: 'aplist' },
    responseType: 'text',
    timeout: 6000,
    read: (reply: unknown) =>
      String(reply)
        .split('\n')
        .map((line) => line.split(' : ')[0].trim())
        .filter(Boolean),
  },
  log: { url: '/file', params: { action: 'getlog' }, responseType: 'arraybuffer', timeout: 0 },

  photo: { url: '/snap', port: CAMERA_PORT, params: { stream: '0' }, responseType: 'blob', timeout: PHOTO_LIMIT },
  grid: {
    url: '/file',
    params: { action: 'download', filename: 'points.json' },
    responseType: 'text',
    timeout: PHOTO_LIMIT,
    read: (reply: unknown) => String(reply),
  },
  /** Looks at the place "x,y,width,height"; not a number when it sees no surface there. */
  thickness: {
    url: '/camera',
    port: CAMERA_PORT,
    timeout: 50_000,
    read(reply: unknown) {
      const { measure } = fieldsOf(reply)
      return measure === '' || measure === null ? NaN : Number(measure)
    },
  },
} satisfies CallTable

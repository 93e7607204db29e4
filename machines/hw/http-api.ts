import type { IncomingMessage } from 'node:http'
import { gzipSync } from 'node:zlib'
import { type Accessories, passOn } from '../accessories/accessories'
import { answerRoutes, type Route } from '../envelope'
import type { createFirmwareDoor } from '../firmware-door'
import { aboutMachine, besideSearches, onOrOff, readRecord, systemRoutes, takeJob } from '../system-api'
import { BRIGHTEST, type HwMachine } from './hw-machine'
import type { HwPhotos } from './photos'

/** Where the machine packs its camera data, and who may have it do so. */
const PACKED = '/tmp/config.gz'
export const DEBUG_PASSWORD = 'workbench'

const FEED = 9600
/** The lights beside the cameras, by their numbers. */
const INFRARED = { 1: 'head', 2: 'bed' } as const

/** The HTTP interface of the enclosed machines with two cameras. */
export function createHwHttpApi(
  machine: HwMachine,
  photos: HwPhotos,
  accessories: Accessories,
  firmware: ReturnType<typeof createFirmwareDoor>,
) {
  const { hasKey } = machine.model
  let packed: Buffer | undefined

  async function moveHead(request: IncomingMessage) {
    const { action, waitTime = 0, x, y, f = FEED } = await readRecord(request)
    if (action === 'get_coord') return machine.position
    if (action !== 'go_to' || machine.status.subMode) return false
    const from = machine.position
    const arrival = machine.drive({ x: Number(x ?? from.x), y: Number(y ?? from.y) }, Number(f) || FEED)
    // Who gives it no time is answered while it is on its way.
    return waitTime ? arrival : undefined
  }

  async function setInfrared(request: IncomingMessage) {
    const { action, index } = await readRecord(request)
    const light = INFRARED[index as keyof typeof INFRARED]
    if (!light) return false
    machine.infrared[light] = action === 'on'
  }

  async function measure() {
    const z = machine.probe()
    return z !== undefined && { z: Number(z.toFixed(2)) }
  }

  async function useRecords(request: IncomingMessage) {
    const { action } = await readRecord(request)
    if (action === 'getWorkMsg') return { num: machine.usage.jobs, time: Math.round(machine.usage.seconds) }
    if (action === 'delFireMsg') return void (machine.fireRecords = '')
    const { fireRecords } = machine
    return action === 'getFireMsg' && (fireRecords ? gzipSync(fireRecords) : Buffer.alloc(0))
  }

  function download(query: URLSearchParams) {
    if (query.get('filenameAny') === PACKED) return packed ?? false
    const name = query.get('filename') ?? ''
    return Object.hasOwn(photos.files, name) && Buffer.from(photos.files[name])
  }

  function packCameraData(query: URLSearchParams) {
    if (query.get('password') !== DEBUG_PASSWORD) return false
    packed = gzipSync(JSON.stringify(photos.files))
  }

  const routes: Record<string, Route> = {
    ...systemRoutes(machine),
    'GET /device/machineInfo': () => ({
      ...aboutMachine(machine),
      ...(hasKey && { usbKey: machine.hasKey ? 'valid' : 'invalid' }),
    }),
    async 'POST /config/set'(request) {
      const { kv } = await readRecord(request)
      Object.assign(machine.settings, kv)
      machine.light = kv.fillLightBrightness ?? machine.light
    },
    'POST /device/modeSwitch': async (request) => machine.switchMode((await readRecord(request)).state),
    'GET /peripheral/gap': () => onOrOff(machine.isLidOpen),
    'GET /peripheral/drawer': () => onOrOff(machine.isDrawerOpen),
    async 'POST /peripheral/fill_light'(request) {
      const { action, value } = await readRecord(request)
      if (action !== 'set_bri' || !(value >= 0 && value <= BRIGHTEST)) return false
      machine.light = value
    },
    'POST /peripheral/laser_head': moveHead,
    'POST /peripheral/ir_led': setInfrared,
    'POST /peripheral/ir_measure_distance': measure,
    'POST /peripheral/digital_lock': async (request) => machine.lockLid((await readRecord(request)).action === 'on'),

    'GET /processing/print_type': () => machine.status,
    'POST /processing/upload': (request, query) => takeJob(machine, request, query),
    'GET /processing/start': () => machine.startFromAfar(),
    'GET /processing/stop': () => machine.stop(),
    'GET /cnc/cmd': () => {},

    'GET /file': (_, query) => download(query),
    'GET /debug': (_, query) => packCameraData(query),
    'POST /dev/operateRecord': useRecords,
    ...firmware.parts,
    ...(hasKey && {
      async 'POST /peripheral/coaxial_Ir'(request: IncomingMessage) {
        machine.lightPower = (await readRecord(request)).action === 'on' ? 1 : 0
      },
      'POST /passthrough': async (request: IncomingMessage) => passOn(accessories, await readRecord(request)),
    }),
  }

  return besideSearches(machine, answerRoutes(routes))
}

/** The cameras answer at a port of their own. */
export const createHwCameraApi = (photos: HwPhotos) =>
  answerRoutes({
    'GET /camera/snap': (_, query) => (query.get('stream') === '1' ? photos.takeCloseUp() : photos.takeOverview()),
    'POST /camera/exposure': async (request) => void (await readRecord(request)),
  })

/*
 * Turns HTTP requests into calls on one HwMachine and its photos. A route names the values it
 * takes and an answer; when the answer is false, the caller gets a refusal. The state lives in the
 * machine, apart from the packed camera data, which is kept here between the request that packs it
 * and the one that fetches it. Models with a safety key get the passage to the accessories, the
 * others the firmware routes.
 */
import { gzipSync } from 'node:zlib'
import { type Accessories, passageTo } from '../accessories/accessories'
import { answerRoutes, type Call, isCommand, isNumber, isText, type Query, type Routes } from '../envelope'
import type { createFirmwareDoor } from '../firmware-door'
import { aboutMachine, besideSearches, onOrOff, systemRoutes, takeJob } from '../system-api'
import { FULL_LIGHT, type HwMachine } from './hw-machine'
import type { HwPhotos } from './photos'

/** File into which the machine packs its camera data, with the command and the password for that. */
const PACKED = '/tmp/config.gz'
/**
 * Only compared with the text of a request, never run: the debug route builds the archive itself.
 */
const PACKING = `tar zcvf ${PACKED} /config/data/ machinetype.txt`
const DEBUG_PASSWORD = 'workbench'

/**
 * Used when a request names no f; 9600 mm a minute is 160 mm a second.
 */
const HEAD_SPEED_MM_PER_MIN = 9600
const SWITCH = ['on', 'off']
/** The one over the bed, and the one at the head. */
const CAMERAS = ['0', '1']

const isBrightness = (value: unknown) => typeof value === 'number' && value >= 0 && value <= FULL_LIGHT

/** The HTTP interface of the enclosed machines with two cameras. */
export function createHwHttpApi(
  machine: HwMachine,
  photos: HwPhotos,
  accessories: Accessories,
  firmware: ReturnType<typeof createFirmwareDoor>,
) {
  const { hasKey } = machine.model
  // Stays undefined until the debug route has packed once; until then a download of the archive is
  // refused.
  let packed: Buffer | undefined

  function moveHead({ body: { action, waitTime = 0, x, y, f = HEAD_SPEED_MM_PER_MIN } }: Call) {
    // Comes before the check for a job, so the place can be read while one runs.
    if (action === 'get_coord') return machine.position
    // A job that has a stage keeps the head for itself. Unlike f, x and y have no default, so a
    // drive without them is refused.
    if (machine.status.subMode || ![x, y, f].every(isNumber)) return false
    const arrival = machine.drive({ x: Number(x), y: Number(y) }, Number(f))
    // A request without a time is answered while the head is on its way.
    return waitTime ? arrival : undefined
  }

  // Compares with undefined because a height of 0 is a valid result; without a probe, or with its
  // light off, the request is refused. A height of 3.14159 goes out as 3.14.
  function measure() {
    const z = machine.probe()
    return z !== undefined && { z: Number(z.toFixed(2)) }
  }

  // The names double as the list of actions that the route accepts, so an entry added here can be
  // asked for at once.
  const RECORDS: Record<string, () => unknown> = {
    getWorkMsg: () => ({ num: machine.usage.jobs, time: Math.round(machine.usage.seconds) }),
    getFireMsg: () => (machine.fireRecords ? gzipSync(machine.fireRecords) : Buffer.alloc(0)),
    delFireMsg() {
      machine.fireRecords = ''
    },
  }

  // The archive is handed out even while handsOutFiles is false. Other names must be own keys of
  // the files, so one such as toString is refused instead of reaching an inherited member.
  function download({ filenameAny, filename }: Query) {
    if (filenameAny === PACKED) return packed ?? false
    return machine.handsOutFiles && Object.hasOwn(photos.files, filename) && Buffer.from(photos.files[filename])
  }

  const routes: Routes = {
    ...systemRoutes(machine),
    'GET /device/machineInfo': () => ({
      ...aboutMachine(machine),
      ...(hasKey && { usbKey: machine.hasKey ? 'valid' : 'invalid' }),
    }),
    'POST /device/modeSwitch': { body: { state: isText }, answer: ({ body }) => machine.switchMode(body.state) },
    'GET /peripheral/gap': () => onOrOff(machine.isLidOpen),
    'GET /peripheral/drawer': () => onOrOff(machine.isDrawerOpen),
    'POST /peripheral/fill_light': {
      body: { action: ['set_bri'], idx: [0], value: isBrightness },
      answer({ body }) {
        machine.light = body.value
      },
    },
    'POST /peripheral/laser_head': { body: { action: ['get_coord', 'go_to'] }, answer: moveHead },
    'POST /peripheral/ir_led': {
      body: { action: SWITCH, index: [1, 2] },
      // Index 1 is the head's light, without which the probe answers nothing; 2 is the bed's.
      answer({ body: { action, index } }) {
        machine.infrared[index === 1 ? 'head' : 'bed'] = action === 'on'
      },
    },
    'POST /peripheral/ir_measure_distance': {
      body: { action: ['get_distance'], type: ['single'] },
      answer: measure,
    },
    'POST /peripheral/digital_lock': {
      body: { action: SWITCH },
      answer: ({ body }) => machine.lockLid(body.action === 'on'),
    },

    'GET /processing/print_type': () => machine.status,
    'POST /processing/upload': {
      query: { gcodeType: ['processing'], fileType: ['txt'] },
      answer: ({ request, query }) => takeJob(machine, request, query.taskId),
    },
    'GET /processing/start': () => machine.startFromAfar(),
    'GET /processing/stop': () => machine.stop(),
    'GET /cnc/cmd': { query: { cmd: isCommand }, answer: () => {} },

    'GET /file': { query: { action: ['download'] }, answer: ({ query }) => download(query) },
    'GET /debug': {
      query: { action: ['systemHelper'], type: ['2'], cmd: [PACKING], password: [DEBUG_PASSWORD] },
      // Takes the files as they are at this moment; later changes need another packing.
      answer() {
        packed = gzipSync(JSON.stringify(photos.files))
      },
    },
    'POST /dev/operateRecord': { body: { action: Object.keys(RECORDS) }, answer: ({ body }) => RECORDS[body.action]() },
    ...(hasKey
      ? {
          'POST /peripheral/coaxial_Ir': {
            body: { action: SWITCH },
            answer({ body }) {
              machine.lightPower = body.action === 'on' ? 1 : 0
            },
          },
          ...passageTo(accessories),
        }
      : firmware.parts),
  }

  return besideSearches(machine, answerRoutes(routes))
}

/** The cameras answer at a port of their own. */
export const createHwCameraApi = (photos: HwPhotos) =>
  answerRoutes({
    'GET /camera/snap': {
      query: { stream: CAMERAS },
      answer: ({ query }) => (query.stream === '1' ? photos.takeCloseUp() : photos.takeOverview()),
    },
    'POST /camera/exposure': { query: { stream: CAMERAS }, body: { value: isNumber }, answer: () => {} },
  })

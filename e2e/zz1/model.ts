/*
 * Describes the plain ZZ1 to the application: how to reach it, what it can do, and which checks
 * come before each action. `identify` asks for its name over a bare link, `connect` then makes the
 * driver that reads state words and sends files, and the rest is data for the framework's forms
 * and screens. The other ZZ1 models spread `model` and replace parts of it, so a change here
 * reaches them too.
 */
import { PROCESSING_MODE as MODE } from '@lathmere/common'
import {
  busy,
  connected,
  deviceCard,
  FRAME_CHECKS,
  JOB_CHECKS,
  laserElements,
  laserTypes,
  MACHINE_INFO,
  machinePictures,
  modeOption,
  parametersSet,
  planeForm,
  speedLimits,
} from '@lathmere/framework'
import type { CallTable, Driver, Link, Machine, MachineLook, Model, Status, Traits } from '@lathmere/framework'

/** A made-up machine with a bed and a laser, and all that such a machine needs. */

const CALLS = {
  about: {
    url: '/about',
    // Turns each value into text, so a serial number that arrives as a number still fits `snCode`.
    read: ({ sn, name, version }) => ({ snCode: `${sn}`, name: `${name}`, version: `${version}` }),
  },
  frame: { url: '/frame', method: 'post' },
  pause: { url: '/pause' },
  stop: { url: '/stop' },
} satisfies CallTable

/** What it says, line by line. */
const WORDS: Record<string, Status | undefined> = {
  idle: 'IDLE',
  framing: 'FRAME_WORKING',
  ready: 'BEFORE_START',
  working: 'START_PROCESS',
  paused: 'PAUSE_PROCESS',
  done: 'FINISH_PROCESS',
  stopped: 'CANCEL_PROCESS',
}

/**
 * Both directions in one object: `read` takes in what the machine says, and the other members
 * carry out what the user asks for.
 */
function connect(machine: Machine, link: Link): Driver {
  const { frame, pause, stop } = link.calls(CALLS)
  const { files } = machine.app
  return {
    read(line) {
      const status = WORDS[line]
      // A line outside the table changes nothing, so other messages on the same socket leave the
      // status alone.
      if (status) machine.update({ status })
    },
    // Sends the first program only. Folder and name are joined without a separator, so the folder
    // has to end with one.
    send: ({ folder }, { programs: [{ name }] }, transfer) => link.upload(folder + name, transfer, { url: '/job' }),
    // Unlike a job, the border is read completely and posted as text, which the machine then
    // repeats by itself.
    frame: async ({ name }, { folder }) => frame({ data: await files.readText(folder + name) }),
    pause,
    stop,
  }
}

const job = [...JOB_CHECKS, parametersSet]
const ready = [connected, busy]

const look: MachineLook = { label: 'ZZ1', accent: '#12a5a0', lights: ['white', 'green'] }
const traits: Traits = {
  placing: 'frame',
  headIsIdentity: false,
  silentUntil: '',
  signOfLife: 'ping',
  wifiSetup: 'text',
}
const bed = { width: 300, height: 300 }
const modes = [MODE.LASER_PLANE]
const speeds = { VECTOR_ENGRAVING: 200, FILL_VECTOR_ENGRAVING: 200, VECTOR_CUTTING: 50, BITMAP_ENGRAVING: 200 }

/**
 * `job.around` puts M4 before a framing program and M3 before any other; the simulated machine
 * takes M4 as showing the way and M3 as burning.
 */
export const model: Model = {
  id: 'ZZ1',
  version: '1.0.0',
  productID: 'ZZ1',
  info: { ...MACHINE_INFO, power: 10 },
  traits,
  pictures: machinePictures(look),
  modes: [modeOption(MODE.LASER_PLANE, 'device.mode.laser_flat', 'baseplate-flat')],
  types: laserTypes({ engraving: modes, cutting: modes }),
  forms: { [MODE.LASER_PLANE]: planeForm() },
  elements: laserElements(),
  speeds: { [MODE.LASER_PLANE]: speedLimits(speeds) },
  checks: {
    burn: job,
    export: job,
    frame: [...FRAME_CHECKS, ...ready],
    send: ready,
    resume: [connected],
    change: ready,
  },
  job: { around: ({ purpose }) => ({ head: purpose === 'frame' ? 'M4\n' : 'M3\n', tail: '' }) },
  bed,
  // The same object as `bed`, so the reported area and the bed agree.
  area: () => bed,
  identify: (link) => link.calls(CALLS).about(),
  connect,
}

/** What the application shows before it meets one. */
export const deviceConfig = deviceCard({ ...look, traits, extId: 'ZZ1', sno: 99, deviceWifi: 'Quorvel_ZZ1_XXXXXX' })

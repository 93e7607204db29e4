import { isWorking, outdateBedPhoto, renewBedPhoto, type Calls, type Link } from '@lathmere/framework'
import { COMMON_ALARMS } from '../flatbed/alarms'
import { connect as connectFlatbed } from '../flatbed/driver'
import type { Flatbed } from '../flatbed/info'
import { cameraCalibrationOf } from './camera-calibration'
import { firmwareOf } from './firmware'
import { forgetFrame, startFrame } from './framing'
import { freeHead, holdHead } from './head-moves'
import { modeOf, type OWN_HTTP } from './http-api'
import type { Nl1, Nl1Driver } from './info'
import { measureTop } from './measure'
import { readWord } from './reports'
import { jobAddress, sendJob, sendTest } from './sending'
import { openSession } from './session'
import { readState } from './state'
import { stopWork } from './stopping'

/** Words of a machine that is at work. It knows more than these, and is free at each other. */
const BUSY = ['P_HUNG', 'P_ONLINE_READY_WORK', 'P_WORKING', 'drain', 'HEAT_STARTED', 'P_MEASURE']

const ALARMS = [...COMMON_ALARMS, { code: 'Qx21 1', msg: 'device.error.qx21_1' }]

/** Older machines see too little by themselves: there the user asks for a photo. */
const lidClosed = (machine: Flatbed) =>
  machine.info.snCode.startsWith('QBTK404') ? outdateBedPhoto(machine) : renewBedPhoto(machine)

/** Requests that change the machine's own settings, by their names in its info. */
const SETTERS: Readonly<Record<string, (calls: Calls<typeof OWN_HTTP>, value: any) => Promise<unknown>>> = {
  fillLight: (calls, percent) => calls.setFillLight({ params: { brightness: Math.round(percent * 2.55) } }),
  beepEnable: (calls, isOn) => calls.setBeep({ params: { beepEnable: isOn ? '1' : '0' } }),
  offlineSelectKeys: (calls, keys) => calls.setOwnJobs({ params: { mode: modeOf(keys) } }),
}

export function connect(machine: Nl1, link: Link): Nl1Driver {
  const flatbed = connectFlatbed(machine, link, {
    alarms: ALARMS,
    isFree: (word) => (word ? !BUSY.includes(word) : !isWorking(machine)),
    lidClosed,
    jobAddress: (job) => jobAddress(machine, job),
  })
  const session = openSession(machine, link, flatbed)
  const { calls } = session
  link.closed.addEventListener('abort', () => forgetFrame(session))
  return {
    ...flatbed,
    read: (line) => readWord(session, line),
    readState: () => readState(session),

    send: (job, run, transfer) => sendJob(session, job, run, transfer),
    sendTest: (program, tool) => sendTest(session, program, tool),
    frame: (program, job) => startFrame(session, program, job),
    stop: () => stopWork(session),
    secondsUsed: calls.secondsUsed,

    isHeadMoving: () => calls.isHeadMoving(),
    freeHead: () => freeHead(session),
    holdHead: () => holdHead(session),
    measureTop: () => measureTop(session),
    async photo(request) {
      await calls.lightUp()
      return flatbed.photo(request)
    },
    ...cameraCalibrationOf(session),

    async configure(values, key) {
      for (const [name, value] of Object.entries(values))
        await (SETTERS[name]?.(calls, value) ?? flatbed.configure!({ [name]: value }, key))
    },
    setBladeBase: (base) => calls.setBladeBase({ params: { cmd: `M105V${base}` } }),
    reset: (part) => (part === 'blade' ? calls.resetBlade() : calls.resetCamera()),
    networks: {
      read: calls.readNetwork,
      write: calls.joinNetwork,
    },
    ...firmwareOf(machine, link),
  }
}

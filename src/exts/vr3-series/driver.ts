import { readSettings, type Link } from '@lathmere/framework'
import { changeDelays } from '../vr/light'
import { beltMultiple } from './conveyor'
import { firmwareCalls } from './firmware'
import { traceFrame, tracedJob } from './framing'
import { greet } from './greeting'
import { calibrate, endCalibration, endLeftSearch, moveHead, pointAt, startSearch, untilHome } from './head-moves'
import { ERRANDS, type Vr3, type Vr3Driver } from './info'
import { restoreHeight } from './job-height'
import { setFillLight } from './lights'
import { photographBed, photographSpot } from './photos'
import { readLine } from './reports'
import { askForLostJob } from './safety'
import { sendPackedJob, sendProgram } from './sending'
import { openSession } from './session'
import { readState } from './state'
import { stopWork } from './stopping'
import { switchMode } from './waking'

const SETTING_TEXTS: Readonly<Record<string, ((value: number) => string) | undefined>> = {
  ConveyorURate: (rate) => String(beltMultiple(rate)),
  ConveyorAngleCompensate: String,
}
/** Settings as the machine keeps them. */
const written = (values: object) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, SETTING_TEXTS[name]?.(value) ?? value]))

export function connect(machine: Vr3, link: Link): Vr3Driver {
  const session = openSession(machine, link)
  const { calls, accessories, head } = session
  return {
    accessories,
    read: (line) => readLine(session, line),
    readState: () => readState(session),
    greet: () => greet(session),
    async askForLostJob() {
      await askForLostJob(session)
      await restoreHeight(session, false)
    },

    send: (job, run, transfer) => sendPackedJob(session, job, run, transfer),
    takeProgram: (program, signal) => sendProgram(session, program, signal),
    keepJob: (filename) => calls.keepJob({ data: { filename } }),
    frame: (program, job) => traceFrame(session, program, job),
    get traced() {
      return tracedJob(machine)
    },
    stop: () => stopWork(session),
    pause: () => calls.pause(),
    secondsUsed: () => calls.secondsUsed(),
    errandEnds: {
      [ERRANDS.FOCUS]: () => endLeftSearch(session),
      /** The note holds the offsets from before it. */
      [ERRANDS.CALIBRATION]: (settings) => endCalibration(session, settings as object | undefined),
    },

    switchMode: (mode) => switchMode(session, mode),
    startSearch: () => startSearch(session),
    height: () => calls.height(),
    moveHead: (move) => moveHead(session, move),
    stopHead: () => calls.stopHead(),
    unlessStopped: (task) => head.unlessStopped(task),
    untilHome: () => untilHome(session),
    calibrate: (step) => calibrate(session, step),
    pointAt: (place, signal) => pointAt(session, place, signal),
    endCalibration: (settings) => endCalibration(session, settings),
    photo: (request) => photographBed(session, request),
    spotPhoto: () => photographSpot(session),
    photoGrid: (name) => calls.photoGrid({ params: { filename: `${name}.json` } }),

    rename: (deviceName) => calls.changeMachine({ data: { deviceName } }),
    configure: (values) => calls.setConfigs({ data: { kv: written(values) } }),
    readFlameAlarm: () => readSettings(calls, ['flameAlarm']),
    readOffsets: () => readSettings(calls, ['laserOffsetRed', 'laserOffsetBlue']),
    setDelays: (type, params) => changeDelays(machine, calls, type, params),
    setFillLight: (percent) => setFillLight(session, percent),
    listNetworks: () => calls.listNetworks(),
    readLog: () => calls.log(),
    readVersion: async () => (await calls.about()).version,
    firmware: firmwareCalls(calls),
  }
}

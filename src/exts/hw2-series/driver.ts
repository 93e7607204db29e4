import { firmwareCalls, readSettings, type Link } from '@lathmere/framework'
import { HEAD } from './config'
import { FAULTS } from './alarms'
import { greet } from './greeting'
import { switchMode, TAKEN } from './head-mode'
import type { Hw2, Hw2Driver } from './info'
import { readLine } from './reports'
import { sendProgram } from './sending'
import { openSession, type Hw2Speech } from './session'
import { photograph, photographSpot, probeHeight, readCameraFile, setShine } from './sight'
import { isFreeMode, readState } from './state'
import { stopWork } from './stopping'

const HW2_SPEECH: Hw2Speech = { faults: FAULTS, ownSettings: ['motionPowerCut'] }

export function connect(machine: Hw2, link: Link, speech = HW2_SPEECH): Hw2Driver {
  const session = openSession(machine, link, speech)
  const { calls } = session
  return {
    read: (line) => readLine(session, line),
    readState: () => readState(session),
    greet: () => greet(session),

    send: (job, run, transfer) => sendProgram(session, job, run, transfer),
    stop: () => stopWork(session),
    pause: () => calls.pause(),
    secondsUsed: () => calls.secondsUsed(),
    isFree: async () => isFreeMode(await calls.mode()),
    isLidOpen: async () => (await calls.parts()).isLidOpen !== false,

    switchMode: (mode) => switchMode(session, mode),
    errandEnds: { [TAKEN]: () => switchMode(session, 'P_IDLE') },
    driveHead: (place, feed = HEAD.feed) => calls.driveHead({ data: { ...place, s: 0, f: feed } }),
    driveHome: () => calls.driveHome(),
    headPlace: () => calls.headPlace(),

    shine: (shine) => setShine(session, shine),
    photo: (camera, request) => photograph(session, camera, request),
    spotPhoto: (camera) => photographSpot(session, camera),
    cameraFile: (name) => readCameraFile(session, name),
    probe: () => probeHeight(session),

    rename: (deviceName) => calls.rename({ data: { deviceName } }),
    configure: (kv) => calls.setConfigs({ data: { kv } }),
    readFlameAlarm: () => readSettings(calls, ['flameLevelHLSelect']),
    listNetworks: () => calls.listNetworks(),
    fireRecords: () => calls.fireRecords(),
    removeFireRecords: () => calls.removeFireRecords(),
    readLog: () => calls.log(),
    readVersion: async () => [{ contentId: machine.model.firmwareContentId ?? '', ...(await calls.version()) }],
    firmware: firmwareCalls(calls),
  }
}

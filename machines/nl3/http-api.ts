/*
 * Builds the request handler through which clients read and steer one machine. A table of routes,
 * keyed by method and path, ties each request to a helper or a short answer, and these read or
 * change the shared machine and its carriage. Order matters between requests: the tool type set
 * through one route decides how a later upload is read, and the upload stores or frames the job
 * that a further route starts. The version query is answered ahead of the table.
 */
import { readFileSync, rmSync } from 'node:fs'
import { HEAD_CODE, TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import { type Accessories, passageTo } from '../accessories/accessories'
import { answerSystem } from '../discovery'
import { answerRoutes, type Call, isCommand, isNumber, isText, type Route, type Routes } from '../envelope'
import type { createFirmwareDoor } from '../firmware-door'
import { httpHandler, readText, receiveFile, sendAnswer } from '../http'
import { FileProgram } from '../motion/program'
import { aboutMachine, besideSearches, onOrOff, systemRoutes } from '../system-api'
import { PASSIVE_HEADS } from './heads'
import type { Nl3Machine } from './nl3-machine'
import { readPackage, readPlainPrint, type Task } from './package'
import type { PartName } from './parts'

/** The HTTP interface of the machine with exchangeable tools. */
export function createNl3HttpApi(
  machine: Nl3Machine,
  accessories: Accessories,
  firmware: ReturnType<typeof createFirmwareDoor>,
) {
  // Taken once for all routes: heads may be refitted on this object at any time, but if the
  // machine were given another carriage, the routes would go on using the old one.
  const { carriage } = machine
  // Gives a function, so that the part is looked up at each request and not when the table is
  // built.
  const state = (name: PartName) => () => onOrOff(machine.parts[name])
  /** The versions of what can be plugged into it and is updated through it. */
  const parts = () => ({
    airassist_app: '',
    airassistV2_app: machine.parts.pump ? '1.2.003' : '',
    firebox_esp32_app: '',
  })

  /** A zip of several programs, a picture with its program, or a program by itself. */
  async function readTasks({ request, query }: Call): Promise<Task[]> {
    const path = await receiveFile(request, machine.folder)
    // Read only after the upload has arrived, so a tool type set meanwhile counts.
    const { toolType: tool } = machine
    const isPackage = query.gcodeType === 'combine'
    // This file has to stay in the folder, since it is read only when the task is opened. The
    // other kinds are read into memory whole, and their file is deleted before they are unpacked.
    if (!isPackage && tool !== TOOL_TYPE.PRINTER) return [{ tool, open: () => new FileProgram(path) }]
    const archive = readFileSync(path)
    rmSync(path)
    return isPackage ? readPackage(archive, path) : [readPlainPrint(archive, path)]
  }

  async function takeJob(call: Call) {
    const { request, query } = call
    if (query.gcodeType === 'frame' && !machine.takesFrames) return false
    // A frame is named by the query or by the tool type set before. With the tool type FRAME, an
    // upload as "processing" is still read as a frame, while "combine" goes to the stored tasks.
    const isFrame = query.gcodeType === 'frame' || machine.toolType === TOOL_TYPE.FRAME
    if (isFrame && query.gcodeType !== 'combine') return machine.frame(await readText(request))
    return machine.storeTasks(await readTasks(call), query.taskId ?? '')
  }

  function moveHead({ body: { action, waitTime = 0, x, y, z, f } }: Call) {
    if (action === 'get_coord') return machine.axes
    if (action === 'is_homeing') return { state: Number(machine.isHoming) }
    if (action === 'getResetInterrupt') return { resetinterrupt: Number(machine.hasLostHome) }
    // The questions above are answered in any mode; what follows is refused with false while a
    // sub-mode is set.
    if (machine.status.subMode) return false
    // The probe comes out where it is needed.
    if (action === 'go_to_bltouch') return true
    if (action === 'go_home') return machine.findHome()
    // Axes that were not named are dropped here, as Number(undefined) would turn them into NaN.
    // From { x: 10, f: 1800 } come the place { x: 10 } and the feed 1800.
    const given = Object.entries({ x, y, z, f }).filter(([, value]) => value !== undefined)
    if (!given.every(([, value]) => isNumber(value))) return false
    const { f: feed, ...place } = Object.fromEntries(given.map(([name, value]) => [name, Number(value)]))
    // The move starts in either case. Of waitTime only whether it is zero counts: it is no
    // duration, and with any other number the answer waits for the arrival.
    const arrival = machine.goTo(place, feed)
    // A request without a time is answered while the head is on its way.
    return waitTime ? arrival : undefined
  }

  /** Serial numbers of heads, and how far each was found to sit beside its place. */
  function useCalibration({ body: { action, type, value = '' } }: Call) {
    // The serial number is told only to whoever asks for the kind of head that is fitted. With a
    // 10 W laser that was never exchanged, type "LASER" gets "LASER_10W-0001"; "PRINTER" gets
    // false.
    if (action === 'getSN') return carriage.head.serial?.asked === type && { sn: carriage.serialOf(carriage.active) }
    // For "get", the value names the record: after "R1X0.2Y0Z30" was set, "R1" with the same type
    // returns that whole text, and a record never set returns an empty one.
    return action === 'get' ? { value: carriage.offsetOf(type, value) } : carriage.keepOffsets(type, value)
  }

  function usePrinter({ body: { action } }: Call) {
    if (action === 'get') return { exist: carriage.active === 'printer' && machine.hasInkCable }
    // Stands before the check of the sub-mode, so that a single spit is passed on in any mode.
    if (action === 'spit') return machine.spit()
    if (machine.status.subMode) return false
    // Only "spit_enter" and "spit_exit" get this far, so the comparison switches cleaning on or
    // off.
    machine.isCleaning = action === 'spit_enter'
  }

  /** A part of the machine, and what may be asked of it. */
  const part = (actions: readonly string[], answer: (call: Call) => unknown): Route => ({
    body: { action: actions },
    answer,
  })
  const asked = (answer: () => unknown) => part(['get'], answer)

  // It keeps its settings in one place, which needs no name.
  const common = systemRoutes(machine, { alias: ['config', undefined], type: ['user', undefined] })
  // Kept under its own name because the table below replaces this route by one that calls it and
  // adds the counts of fitted heads. Entries after the spread win over common ones of the same
  // key.
  const working = common['GET /device/workingInfo']
  const routes: Routes = {
    ...common,
    // What its laser can do follows from the head.
    'GET /device/machineInfo': () => {
      const { laserPower: _, ...about } = aboutMachine(machine)
      return { ...about, firmware: { ...about.firmware, version: machine.boards, accessories: parts() } }
    },
    'GET /device/workingInfo': () => ({ ...working(), ...carriage.counts }),
    'GET /system': { query: { action: ['machineStatus'] }, answer: () => machine.status },
    'POST /status': () => machine.status,
    'GET /net': { query: { action: ['ifconfig'] }, answer: () => aboutMachine(machine).ip },
    'GET /peripheral/airassist': {
      query: { action: ['get'] },
      // A fitted pump is reported only while the machine tells of it.
      answer: () => onOrOff(machine.parts.pump && machine.tellsPump),
    },
    'POST /peripheral/heighten': {
      query: { action: ['get'] },
      answer: () => ({ ...onOrOff(machine.parts.riser), door: state('riserDoor')().state }),
    },
    'POST /peripheral/gap': asked(state('lid')),
    'POST /peripheral/machine_lock': asked(state('key')),
    'POST /peripheral/smoking_fan': asked(() => ({ exist: machine.parts.fan })),
    'POST /peripheral/ext_purifier': asked(state('purifier')),
    'POST /peripheral/drawer': asked(state('board')),
    'POST /peripheral/workhead_ID': asked(() => ({
      driving: carriage.isRotating ? HEAD_CODE.ROTATING : carriage.head.code,
      drived: PASSIVE_HEADS[carriage.passive].code,
      drivingLock: Number(carriage.isLocked),
    })),
    // Which tool a rotating head holds is told only here.
    'POST /peripheral/knife_head': part(['get_sync'], () =>
      machine.tellsTool ? { driving: carriage.isRotating ? carriage.head.code : 0 } : new Promise(() => undefined),
    ),
    'POST /peripheral/airassistV2': part(['dongo_pairing_enter'], () => machine.parts.pump),
    'POST /peripheral/workhead_ZHeight': asked(() => !machine.status.subMode && machine.measure()),
    'POST /peripheral/attitude': asked(() => ({ attitudeState: machine.attitude })),
    'POST /peripheral/crossred_Offset': {
      body: { action: ['getSN', 'get', 'set'], type: isText },
      answer: useCalibration,
    },
    'POST /peripheral/inkjet_printer': part(['get', 'spit', 'spit_enter', 'spit_exit'], usePrinter),
    'POST /peripheral/calibrate_area': part(['enter', 'exit'], ({ body }) =>
      machine.setMarking(body.action === 'enter'),
    ),
    'POST /peripheral/laser_head': part(
      ['get_coord', 'is_homeing', 'getResetInterrupt', 'go_to_bltouch', 'go_home', 'go_to'],
      moveHead,
    ),
    'POST /peripheral/position': {
      body: { aix: ['all', 'auto_open'], datatype: ['absolute'] },
      answer() {
        // Here the axes are answered in capitals, unlike "get_coord", which hands them out as they
        // are.
        const { x: X, y: Y, z: Z } = machine.axes
        return { X, Y, Z }
      },
    },
    'GET /setprintToolType': {
      query: { type: Object.values(TOOL_TYPE) },
      answer({ query }) {
        // The cast holds because the query admits only the values of TOOL_TYPE.
        machine.toolType = query.type as ToolType
      },
    },
    'POST /processing/upload': {
      query: { gcodeType: ['frame', 'processing', 'combine'], fileType: ['txt', 'normal'] },
      answer: takeJob,
    },
    'GET /processing/stop': () => machine.stop(),
    'GET /cnc/cmd': {
      query: { cmd: isCommand },
      answer: ({ query }) => !machine.status.subMode && machine.obey(query.cmd),
    },
    'GET /cnc/data': {
      query: { action: ['start'] },
      // During a job the answer is false and the button is left alone.
      answer: () => machine.state !== 'working' && machine.pressStart(),
    },
    ...passageTo(accessories),
    ...firmware.parts,
  }

  const answer = besideSearches(machine, answerRoutes(routes))
  return httpHandler((request, response) => {
    // A request's URL is only a path, which URL cannot parse without a base; the host given here
    // is not used.
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const isVersion = pathname === '/system' && searchParams.get('action') === 'version_v2'
    // The same path with another action still goes to the table.
    if (request.method !== 'GET' || !isVersion) return answer(request, response)
    sendAnswer(response, 200, {
      ...answerSystem(machine, Object.fromEntries(searchParams)),
      accessories: parts(),
      sub_version: '',
    })
  })
}

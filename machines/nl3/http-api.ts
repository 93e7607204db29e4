import { readFileSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { HEAD_CODE, TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import { type Accessories, passOn } from '../accessories/accessories'
import { answerSystem } from '../discovery'
import { answerRoutes, type Route } from '../envelope'
import type { createFirmwareDoor } from '../firmware-door'
import { httpHandler, readText, receiveFile, send } from '../http'
import { FileProgram } from '../motion/program'
import { aboutMachine, besideSearches, onOrOff, readRecord, systemRoutes } from '../system-api'
import { PASSIVE_HEADS } from './heads'
import type { Nl3Machine } from './nl3-machine'
import { readPackage, readPrint, type Task } from './package'
import type { PartName } from './parts'

/** The HTTP interface of the machine with exchangeable tools. */
export function createNl3HttpApi(
  machine: Nl3Machine,
  accessories: Accessories,
  firmware: ReturnType<typeof createFirmwareDoor>,
) {
  const { carriage } = machine
  const state = (name: PartName) => () => onOrOff(machine.parts[name])
  /** Of what can be plugged into it and is updated through it. */
  const parts = () => ({
    airassist_app: '',
    airassistV2_app: machine.parts.pump ? '1.2.003' : '',
    firebox_esp32_app: '',
  })

  /** A zip of several programs, a picture with its program, or a program by itself. */
  async function readTasks(request: IncomingMessage, query: URLSearchParams): Promise<Task[]> {
    const path = await receiveFile(request, machine.folder)
    const { toolType: tool } = machine
    const isPackage = query.get('gcodeType') === 'combine'
    if (!isPackage && tool !== TOOL_TYPE.PRINTER) return [{ tool, open: () => new FileProgram(path) }]
    const archive = readFileSync(path)
    rmSync(path)
    return isPackage ? readPackage(archive, path) : [readPrint(archive, path)]
  }

  async function takeJob(request: IncomingMessage, query: URLSearchParams) {
    const isFrame = query.get('gcodeType') === 'frame' || machine.toolType === TOOL_TYPE.FRAME
    if (isFrame && query.get('gcodeType') !== 'combine') return machine.frame(await readText(request))
    return machine.storeTasks(await readTasks(request, query), query.get('taskId') ?? '')
  }

  async function moveHead(request: IncomingMessage) {
    const { action, waitTime = 0, x, y, z, f } = await readRecord(request)
    if (action === 'get_coord') return machine.axes
    if (action === 'is_homeing') return { state: Number(machine.isHoming) }
    if (action === 'getResetInterrupt') return { resetinterrupt: Number(machine.hasLostHome) }
    if (machine.status.subMode) return false
    // The probe comes out where it is needed.
    if (action === 'go_to_bltouch') return true
    if (action === 'go_home') return machine.findHome()
    if (action !== 'go_to') return false
    const place = Object.fromEntries(
      Object.entries({ x, y, z }).flatMap(([axis, value]) => (value === undefined ? [] : [[axis, Number(value)]])),
    )
    const arrival = machine.drive(place, Number(f) || undefined)
    // Who gives it no time is answered while it is on its way.
    return waitTime ? arrival : undefined
  }

  /** Serial numbers of heads, and how far each was found to sit beside its place. */
  async function useCalibration(request: IncomingMessage) {
    const { action, type, value = '' } = await readRecord(request)
    if (action === 'getSN') return carriage.head.serial?.asked === type && { sn: carriage.serialOf(carriage.active) }
    if (action === 'get') return { value: carriage.offsetOf(type, value) }
    return action === 'set' && carriage.keepOffsets(type, value)
  }

  async function usePrinter(request: IncomingMessage) {
    const { action } = await readRecord(request)
    if (action === 'get') return { exist: carriage.active === 'printer' && machine.hasInkCable }
    if (action === 'spit') return machine.spit()
    if (machine.status.subMode) return false
    machine.isCleaning = action === 'spit_enter'
  }

  const common = systemRoutes(machine)
  const working = common['GET /device/workingInfo']
  const routes: Record<string, Route> = {
    ...common,
    // What its laser can do follows from the head.
    'GET /device/machineInfo': () => {
      const { laserPower: _, ...about } = aboutMachine(machine)
      return { ...about, firmware: { ...about.firmware, version: machine.boards, accessories: parts() } }
    },
    'GET /device/workingInfo': (...request) => ({
      ...(working(...request) as object),
      ...carriage.counts,
    }),
    'GET /system': () => machine.status,
    'POST /status': () => machine.status,
    'GET /net': () => aboutMachine(machine).ip,
    'GET /peripheral/airassist': () => onOrOff(machine.parts.pump),
    'POST /peripheral/heighten': () => ({ ...onOrOff(machine.parts.riser), door: state('riserDoor')().state }),
    'POST /peripheral/gap': state('lid'),
    'POST /peripheral/machine_lock': state('key'),
    'POST /peripheral/smoking_fan': () => ({ exist: machine.parts.fan }),
    'POST /peripheral/ext_purifier': state('purifier'),
    'POST /peripheral/drawer': state('board'),
    'POST /peripheral/workhead_ID': () => ({
      driving: carriage.isRotating ? HEAD_CODE.ROTATING : carriage.head.code,
      drived: PASSIVE_HEADS[carriage.passive].code,
      drivingLock: Number(carriage.isLocked),
    }),
    // Which tool a rotating head holds is told only here.
    'POST /peripheral/knife_head': () => ({ driving: carriage.isRotating ? carriage.head.code : 0 }),
    'POST /peripheral/workhead_Zchange': () => {},
    'POST /peripheral/z_tmc_current': () => ({ exist: true }),
    'POST /peripheral/airassistV2': () => machine.parts.pump,
    'POST /peripheral/workhead_ZHeight': () => !machine.status.subMode && machine.measure(),
    'POST /peripheral/attitude': () => ({ attitudeState: machine.attitude }),
    'POST /peripheral/crossred_Offset': useCalibration,
    'POST /peripheral/inkjet_printer': usePrinter,
    'POST /peripheral/calibrate_area': async (request) =>
      machine.setMarking((await readRecord(request)).action === 'enter'),
    'POST /peripheral/laser_head': moveHead,
    'POST /peripheral/position': () => {
      const { x: X, y: Y, z: Z } = machine.axes
      return { X, Y, Z }
    },
    'GET /setprintToolType': (_, query) => {
      machine.toolType = query.get('type') as ToolType
    },
    'POST /processing/upload': takeJob,
    'GET /processing/stop': () => machine.stop(),
    'GET /cnc/cmd': (_, query) => !machine.status.subMode && machine.obey(query.get('cmd') ?? ''),
    'GET /cnc/data': (_, query) =>
      query.get('action') === 'start' && machine.state !== 'working' && machine.pressStart(),
    'POST /passthrough': async (request) => passOn(accessories, await readRecord(request)),
    ...firmware.parts,
  }

  const answer = besideSearches(machine, answerRoutes(routes))
  return httpHandler((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    if (pathname !== '/system' || searchParams.get('action') !== 'version_v2') return answer(request, response)
    send(response, 200, { ...answerSystem(machine, searchParams), accessories: parts(), sub_version: '' })
  })
}

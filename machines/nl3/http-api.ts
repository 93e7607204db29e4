import { readFileSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { TOOL_TYPE, type ToolType } from '@/common/nl3-carriage'
import { type Accessories, passOn } from '../accessories/accessories'
import { answerSystem } from '../discovery'
import { answerRoutes, type Route } from '../envelope'
import type { createFirmwareDoor } from '../firmware-door'
import { httpHandler, readText, receiveFile, send } from '../http'
import { FileProgram } from '../motion/program'
import { aboutMachine, besideSearches, onOrOff, readRecord, systemRoutes } from '../system-api'
import { PASSIVE_HEADS } from './carriage'
import type { Nl3Machine } from './nl3-machine'
import { readPackage, readPrint, type Task } from './package'
import type { PartName } from './parts'

/** The HTTP interface of the machine with exchangeable tools. */
export function createNl3HttpApi(
  machine: Nl3Machine,
  accessories: Accessories,
  firmware: ReturnType<typeof createFirmwareDoor>,
) {
  const state = (name: PartName) => () => onOrOff(machine.parts[name])
  /** Of what can be plugged into it and is updated through it. */
  const parts = () => ({ airassist_app: '', airassistV2_app: '', firebox_esp32_app: '' })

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
    if (action === 'go_home') return machine.findHome()
    if (action !== 'go_to') return false
    const place = Object.fromEntries(
      Object.entries({ x, y, z }).flatMap(([axis, value]) => (value === undefined ? [] : [[axis, Number(value)]])),
    )
    const arrival = machine.drive(place, Number(f) || undefined)
    // Who gives it no time is answered while it is on its way.
    return waitTime ? arrival : undefined
  }

  const routes: Record<string, Route> = {
    ...systemRoutes(machine),
    'GET /device/machineInfo': () => {
      const about = aboutMachine(machine)
      return { ...about, firmware: { ...about.firmware, version: machine.boards, accessories: parts() } }
    },
    'GET /system': () => machine.status,
    'POST /status': () => machine.status,
    'GET /net': () => aboutMachine(machine).ip,
    'GET /peripheral/airassist': () => onOrOff(false),
    'POST /peripheral/heighten': () => ({ ...onOrOff(machine.parts.riser), door: state('riserDoor')().state }),
    'POST /peripheral/gap': state('lid'),
    'POST /peripheral/machine_lock': state('key'),
    'POST /peripheral/smoking_fan': () => ({ exist: machine.parts.fan }),
    'POST /peripheral/ext_purifier': state('purifier'),
    'POST /peripheral/drawer': state('board'),
    'POST /peripheral/workhead_ID': () => ({
      driving: machine.head.code,
      drived: PASSIVE_HEADS[machine.passive].code,
      drivingLock: Number(machine.isLocked),
    }),
    'POST /peripheral/laser_head': moveHead,
    'POST /peripheral/position': () => {
      const { x: X, y: Y, z: Z } = machine.axes
      return { X, Y, Z }
    },
    'GET /setprintToolType': (_, query) => void (machine.toolType = query.get('type') as ToolType),
    'POST /processing/upload': takeJob,
    'GET /processing/stop': () => machine.stop(),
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

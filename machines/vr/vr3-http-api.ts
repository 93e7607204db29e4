import { readFileSync, rmSync } from 'node:fs'
import { type Accessories, passageTo } from '../accessories/accessories'
import { answerRoutes, type Call, isNumber, isRecord, isText, Refusal, type Routes } from '../envelope'
import type { createFirmwareDoor } from '../firmware-door'
import { receiveFile, sendAnswer } from '../http'
import type { Controls } from '../panel/controls'
import { networkRoutes, textNetworkRoute } from '../networks'
import {
  aboutMachine,
  besideSearches,
  changeMachine,
  complaintsLog,
  NETWORKS,
  onOrOff,
  settingRoutes,
} from '../system-api'
import { DELAY_ACTIONS, MarkingDelays } from './marking-delays'
import type { Frame } from './vr-machine'
import type { Vr3Machine } from './vr3-machine'
import { unpackJob } from './vr3-package'
import { Vr3Photos } from './vr3-photos'

const FRAME = 'tmpFrame.gcode'
const NEXT_FRAME = 'tmpFrameNew.gcode'
const PACKED_JOB = 'tmp.qf'
const BARE_JOB = 'tmp.gcode'
const FILES = [FRAME, NEXT_FRAME, PACKED_JOB, BARE_JOB]
const FIRMWARE_FILE = '/mmcblk0p13/package.img'
/** Kinds of files. */
const FIRMWARE = '2'
const PHOTO_GRID = '3'

/** The HTTP interface of the second generation. */
export function createVr3HttpApi(
  machine: Vr3Machine,
  accessories: Accessories,
  firmware: ReturnType<typeof createFirmwareDoor>,
) {
  const { lights, usage } = machine
  const networks = networkRoutes(machine)
  const joining = networks['POST /net/set_wifi']
  const delays = new MarkingDelays()
  const photos = new Vr3Photos(machine)
  /** Files that were sent and wait to be used: paths by names. */
  const files = new Map<string, string>()
  const backups = new Set<string>()
  let waitsForFirmware = false
  let refusesNext = false

  async function takeFile({ request, query: { fileType, filename, fileName: name = filename } }: Call) {
    if (fileType === FIRMWARE) return waitsForFirmware && name === FIRMWARE_FILE && firmware.own.take(request)
    if (!FILES.includes(name)) return false
    const path = await receiveFile(request, machine.folder)
    const last = files.get(name)
    files.set(name, path)
    // A job may still be running from its own.
    if (last && name !== BARE_JOB) rmSync(last)
  }

  function readFrame(name: string, { gcodeType, loopPrint }: Record<string, any>): Frame {
    const path = files.get(name)
    return { text: path ? readFileSync(path, 'utf8') : '', kind: gcodeType, isLooped: String(loopPrint) === '1' }
  }

  async function takeJob({ fileType, taskId }: Record<string, any>) {
    if (!['qf', 'txt'].includes(fileType)) return false
    const path = files.get(fileType === 'qf' ? PACKED_JOB : BARE_JOB)
    if (!path) return false
    if (fileType !== 'qf') return machine.takeJob(path, taskId)
    const program = `${path}.motion`
    try {
      const { frame, description } = await unpackJob(path, program)
      if (!machine.takeJob(program, taskId, description)) return false
      machine.frame = { kind: 'frame', isLooped: true, ...machine.frame, text: frame }
      return true
    } catch (error) {
      machine.complaints.push(`is no package: ${(error as Error).message}`)
      return false
    }
  }

  const PARTS: Record<string, () => object> = {
    ext_purifier: () => ({ exist: machine.hasPurifier }),
    gap: () => onOrOff(machine.isLidOpen),
    machine_lock: () => onOrOff(machine.hasKey),
  }

  function setPart({ body: { type, param } }: Call) {
    const { action, value, idx, index } = param
    if (type === 'fill_light') {
      if (action !== 'set_bri' || idx !== 0 || !(value >= 0 && value <= 255)) return false
      lights.fill = value
    } else {
      if (!['on', 'off'].includes(action) || index !== 0) return false
      lights.hasInfrared = action === 'on'
    }
    return undefined
  }

  function download({ query: { filetype, filename: name } }: Call) {
    if (filetype !== PHOTO_GRID) return name === machine.firePhoto && photos.take()
    return Object.hasOwn(photos.files, name) && Buffer.from(photos.files[name])
  }

  const routes: Routes = {
    'GET /device/machineInfo': () => {
      const about = aboutMachine(machine)
      const parts = accessories.firmware.map(({ contentId, contentVersion }) => [contentId, contentVersion])
      return { ...about, firmware: { ...about.firmware, ...Object.fromEntries(parts) } }
    },
    'PUT /device/machineInfo': { body: {}, answer: ({ body }) => changeMachine(machine, body) },
    'GET /device/runtime-infos'() {
      const { des: desc, ...status } = machine.status
      return { curMode: { ...status, desc } }
    },
    'GET /device/statistics': () => ({
      numOnlineWorking: usage.jobs,
      numOfflineWorking: 0,
      localFileGoProcessing: 0,
      flashDriveGoProcessing: 0,
      timeModeWorking: Math.round(usage.seconds),
      timeSystemWork: Math.round((performance.now() - usage.since) / 1000),
    }),
    ...settingRoutes(machine, ['GET /device/configs', 'PUT /device/configs']),
    'PUT /device/mode': { body: { mode: isText }, answer: ({ body }) => machine.switchMode(body.mode) },
    'GET /device/alarms': () => ({ alarm: machine.alarms }),
    'GET /device/operate-log': () => complaintsLog(machine),
    'PUT /device/upgrade-mode': {
      query: { mode: ['ready', 'upgrade'] },
      body: {},
      answer({ query, body }) {
        waitsForFirmware = query.mode === 'ready' && body.force_upgrade === 1 && !machine.isBusy
        return waitsForFirmware || (query.mode === 'upgrade' && body.action === 'burn' && firmware.own.burn())
      },
    },

    'GET /peripheral/param': {
      body: { type: Object.keys(PARTS), param: Array.isArray },
      answer: ({ body }) => PARTS[body.type](),
    },
    'PUT /peripheral/param': { body: { type: ['fill_light', 'ir_led'], param: isRecord }, answer: setPart },
    'GET /motion_control/paramter': {
      body: { param_arr: Array.isArray },
      answer: ({ body }) => delays.obey({ action: 'infoGet', data: body.param_arr }),
    },
    'PUT /motion_control/paramter': {
      body: { action: DELAY_ACTIONS, data: Array.isArray },
      answer: ({ body: { action, data } }) => delays.obey({ action, data }),
    },

    'POST /upload/file': { query: { fileType: ['1', FIRMWARE] }, answer: takeFile },
    'PUT /processing/upload/config': {
      body: { gcodeType: ['processing', 'frame', 'frameExt'], autoStart: isNumber },
      answer({ body }) {
        if (body.gcodeType === 'processing') return takeJob(body)
        if (!isNumber(body.loopPrint)) return false
        return machine.takeFrame(readFrame(FRAME, body), body.operate === 'upload')
      },
    },
    'PUT /processing/frame/replace': {
      body: { gcodeType: ['frame', 'frameExt'], loopPrint: isNumber },
      answer: ({ body }) => machine.replaceFrame(readFrame(NEXT_FRAME, body)),
    },
    'PUT /processing/state': {
      query: { action: ['stop', 'pause'] },
      answer: ({ query }) => (query.action === 'stop' ? machine.stop() : machine.pause()),
    },
    'GET /processing/progress': () => ({ time: Math.round(machine.seconds) }),
    'GET /processing/powerResume': () => ({ status: machine.hasLostJob }),
    'PUT /processing/powerResume': {
      query: { action: ['start', 'cancel'] },
      answer: ({ query }) => machine.recoverJob(query.action === 'start'),
    },
    'POST /cnc/cmd': { body: { cmd: isText }, answer: ({ body }) => machine.obey(body.cmd) },
    'POST /file-backups': {
      body: { filename: isText, filetype: ['qf'] },
      answer({ body: { filename } }) {
        if (!files.has(PACKED_JOB)) return new Refusal(2, 'no file')
        if (backups.has(filename)) return new Refusal(1, 'file exists')
        backups.add(filename)
      },
    },

    'POST /laser-head/parameter': { body: {}, answer: ({ body }) => Object.keys(body).length > 0 },
    'POST /laser-head/focus/control': {
      query: { action: ['goTo', 'stop'] },
      body: {},
      answer({ query, body: { z, Z = z, F, autoHome } }) {
        if (query.action === 'stop') return machine.stopHead()
        return machine.sendHead(Number(Z), Number(F), !!autoHome)
      },
    },
    'GET /laser-head/focus/parameter': {
      query: { action: ['coord'] },
      answer: () => machine.tellsHeight && { value: Number(machine.height.place.toFixed(3)) },
    },

    'PUT /camera/exposure': {
      body: { stream: [0], value: isNumber },
      answer({ body }) {
        lights.exposure = Number(body.value)
      },
    },
    'GET /download/bin': {
      query: { binType: ['1'] },
      answer: () => !machine.isAsleep && !machine.faults.has('camera') && photos.take(),
    },
    'GET /download/file': { query: { filetype: ['1', PHOTO_GRID], filename: isText }, answer: download },
    'GET /camera/fire-record': () => ({ filename: machine.firePhoto }),
    'POST /camera/fire-record': () => {
      machine.firePhoto = ''
    },

    ...passageTo(accessories),

    'GET /wifi/ap-list': () => NETWORKS,
    'GET /wifi/credentials': () => ({ username: machine.wifi.name, passwd: machine.wifi.password }),
    'PUT /wifi/credentials': joining,
    ...networks,
    'POST /net/set_wifi': { ...joining, body: { ...joining.body, mode: isNumber } },
    ...textNetworkRoute(machine),
  }

  const answer = answerRoutes(routes)
  const handler = besideSearches(machine, (request, response) => {
    if (!refusesNext) return answer(request, response)
    refusesNext = false
    request.resume()
    sendAnswer(response, 200, { code: 1, message: 'refused' })
  })
  const troubles: Controls = {
    'refuse-next': {
      label: 'Refuse the next request',
      get: () => refusesNext,
      set: (isRefused) => {
        refusesNext = isRefused
      },
    },
  }
  return { handler, troubles }
}

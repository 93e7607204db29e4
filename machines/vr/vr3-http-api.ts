import { readFileSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { type Accessories, passOn } from '../accessories/accessories'
import { answerRoutes, Refusal, type Route } from '../envelope'
import type { createFirmwareDoor } from '../firmware-door'
import { receiveFile, send } from '../http'
import type { Controls } from '../panel/controls'
import { takeNetwork, tellNetwork } from '../networks'
import { aboutMachine, besideSearches, complaintsLog, NETWORKS, onOrOff, readRecord } from '../system-api'
import { MarkingDelays } from './marking-delays'
import type { Frame } from './vr-machine'
import type { Vr3Machine } from './vr3-machine'
import { unpackJob } from './vr3-package'
import { Vr3Photos } from './vr3-photos'

const FRAME = 'tmpFrame.gcode'
const NEXT_FRAME = 'tmpFrameNew.gcode'
const PACKED_JOB = 'tmp.qf'
const BARE_JOB = 'tmp.gcode'
const FILES = [FRAME, NEXT_FRAME, PACKED_JOB, BARE_JOB]
const FIRMWARE = '2'

/** The HTTP interface of the second generation. */
export function createVr3HttpApi(
  machine: Vr3Machine,
  accessories: Accessories,
  firmware: ReturnType<typeof createFirmwareDoor>,
) {
  const { settings, lights, usage } = machine
  const delays = new MarkingDelays()
  const photos = new Vr3Photos(machine)
  /** What was sent and waits to be used: paths by names. */
  const files = new Map<string, string>()
  const backups = new Set<string>()
  let waitsForFirmware = false
  let refusesNext = false

  async function takeFile(request: IncomingMessage, query: URLSearchParams) {
    if (query.get('fileType') === FIRMWARE) return waitsForFirmware && firmware.own.take(request)
    const name = query.get('fileName') ?? query.get('filename') ?? ''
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

  function tellPart({ type }: Record<string, any>) {
    if (type === 'ext_purifier') return { exist: machine.hasPurifier }
    if (type === 'gap') return onOrOff(machine.isLidOpen)
    return type === 'machine_lock' && onOrOff(machine.hasKey)
  }

  function setPart({ type, param = {} }: Record<string, any>) {
    if (type === 'fill_light') return param.value >= 0 && param.value <= 255 && void (lights.fill = param.value)
    return type === 'ir_led' && void (lights.hasInfrared = param.action === 'on')
  }

  function download(query: URLSearchParams) {
    const name = query.get('filename') ?? ''
    if (query.get('filetype') !== '3') return !!name && name === machine.firePhoto && photos.take()
    return Object.hasOwn(photos.files, name) && Buffer.from(photos.files[name])
  }

  const work: Record<string, () => void> = { stop: () => machine.stop(), pause: () => machine.pause() }

  const routes: Record<string, Route> = {
    'GET /device/machineInfo': () => {
      const about = aboutMachine(machine)
      const parts = accessories.firmware.map(({ contentId, contentVersion }) => [contentId, contentVersion])
      return { ...about, firmware: { ...about.firmware, ...Object.fromEntries(parts) } }
    },
    async 'PUT /device/machineInfo'(request) {
      const { deviceName, syncTime } = await readRecord(request)
      if (!deviceName && !syncTime) return false
      machine.name = String(deviceName || machine.name)
    },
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
    async 'GET /device/configs'(request) {
      const { kv } = await readRecord(request)
      return Array.isArray(kv) && Object.fromEntries(kv.map((name) => [name, settings[name]]))
    },
    async 'PUT /device/configs'(request) {
      const { alias, type, kv } = await readRecord(request)
      if (alias !== 'config' || type !== 'user' || !kv) return false
      Object.assign(settings, kv)
    },
    'PUT /device/mode': async (request) => machine.switchMode((await readRecord(request)).mode),
    'GET /device/alarms': () => ({ alarm: machine.alarms }),
    'GET /device/operate-log': () => complaintsLog(machine),
    async 'PUT /device/upgrade-mode'(_, query) {
      waitsForFirmware = query.get('mode') === 'ready' && !machine.isBusy
      return waitsForFirmware || (query.get('mode') === 'upgrade' && firmware.own.burn())
    },

    'GET /peripheral/param': async (request) => tellPart(await readRecord(request)),
    'PUT /peripheral/param': async (request) => setPart(await readRecord(request)),
    async 'GET /motion_control/paramter'(request) {
      const { param_arr: data } = await readRecord(request)
      return Array.isArray(data) && delays.obey({ action: 'infoGet', data })
    },
    'PUT /motion_control/paramter': async (request) => delays.obey((await readRecord(request)) as any),

    'POST /upload/file': takeFile,
    async 'PUT /processing/upload/config'(request) {
      const about = await readRecord(request)
      if (about.gcodeType === 'processing') return takeJob(about)
      return machine.takeFrame(readFrame(FRAME, about), about.operate === 'upload')
    },
    'PUT /processing/frame/replace': async (request) =>
      machine.replaceFrame(readFrame(NEXT_FRAME, await readRecord(request))),
    'PUT /processing/state': (_, query) => {
      const act = work[query.get('action') ?? '']
      act?.()
      return !!act
    },
    'GET /processing/progress': () => ({ time: Math.round(machine.seconds) }),
    'GET /processing/powerResume': () => ({ status: machine.hasLostJob }),
    'PUT /processing/powerResume': (_, query) => machine.recoverJob(query.get('action') === 'start'),
    'POST /cnc/cmd': async (request) => machine.obey(String((await readRecord(request)).cmd)),
    async 'POST /file-backups'(request) {
      const { filename } = await readRecord(request)
      if (!files.has(PACKED_JOB)) return new Refusal(2, 'no file')
      if (backups.has(filename)) return new Refusal(1, 'file exists')
      backups.add(filename)
    },

    'POST /laser-head/parameter': () => {},
    async 'POST /laser-head/focus/control'(request, query) {
      const { z, Z = z, F, autoHome } = await readRecord(request)
      if (query.get('action') === 'stop') return machine.stopHead()
      return query.get('action') === 'goTo' && machine.sendHead(Number(Z), Number(F), !!autoHome)
    },
    'GET /laser-head/focus/parameter': (_, query) =>
      query.get('action') === 'coord' && { value: Number(machine.height.place.toFixed(3)) },

    async 'PUT /camera/exposure'(request) {
      lights.exposure = Number((await readRecord(request)).value) || 0
    },
    'GET /download/bin': () => !machine.isAsleep && !machine.faults.has('camera') && photos.take(),
    'GET /download/file': (_, query) => download(query),
    'GET /camera/fire-record': () => ({ filename: machine.firePhoto }),
    'POST /camera/fire-record': () => {
      machine.firePhoto = ''
    },

    'POST /passthrough': async (request) => passOn(accessories, await readRecord(request)),
    ...firmware.parts,

    'GET /wifi/ap-list': () => NETWORKS,
    'GET /wifi/credentials': () => ({ username: machine.wifi.name, passwd: machine.wifi.password }),
    'PUT /wifi/credentials': (request) => takeNetwork(machine, request),
    'POST /net/wifi_mode': (request) => tellNetwork(machine, request),
    'POST /net/set_wifi': (request) => takeNetwork(machine, request),
  }

  const answer = answerRoutes(routes)
  const handler = besideSearches(machine, (request, response) => {
    if (!refusesNext) return answer(request, response)
    refusesNext = false
    request.resume()
    send(response, 200, { code: 1, message: 'refused' })
  })
  const troubles: Controls = {
    'refuse-next': {
      label: 'Refuse the next request',
      get: () => refusesNext,
      set: (isRefused) => (refusesNext = isRefused),
    },
  }
  return { handler, troubles }
}

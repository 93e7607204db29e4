import { rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { gzipSync } from 'node:zlib'
import { answerSystem } from '../discovery'
import { answerRoutes, type Route } from '../envelope'
import { httpHandler, readText, receiveFile, send } from '../http'
import { FileProgram } from '../motion/program'
import { takeNetwork, tellNetwork } from '../networks'
import { MarkingDelays } from './marking-delays'
import type { Frame, VrMachine } from './vr-machine'

export const NETWORKS = [
  { ssid: 'Studio 2.4', level: -61 },
  { ssid: 'Workshop', level: -48 },
  { ssid: 'Workshop', level: -70 },
  { ssid: 'Library', level: -77 },
]

const readRecord = async (request: IncomingMessage) => JSON.parse((await readText(request)) || '{}')

export const aboutMachine = (machine: VrMachine) => ({
  deviceName: machine.name,
  sn: machine.serialNumber,
  mac: (answerSystem(machine, new URLSearchParams('action=mac')) as { mac: string }).mac,
  machineType: machine.modelName,
  machineSubType: '',
  laserPower: machine.model.powers,
  firmware: { package_version: machine.version },
  ip: { 'wlan0-ip': machine.address, 'usb0-ip': '', 'eth0-0-ip': '' },
})

/** The HTTP interface of the first generation. */
export function createVr1HttpApi(machine: VrMachine) {
  const delays = new MarkingDelays()
  const state = (isOn: boolean) => ({ state: isOn ? 'on' : 'off' })

  async function readFrame(request: IncomingMessage, query: URLSearchParams): Promise<Frame> {
    const platformFeed = Number(query.get('uMoveSpeed'))
    return {
      text: await readText(request),
      kind: query.get('gcodeType') ?? machine.frame?.kind ?? 'frame',
      isLooped: query.get('loopPrint') === '1',
      ...(platformFeed && { platformSpeed: platformFeed / 60 }),
    }
  }

  async function takeJob(request: IncomingMessage, query: URLSearchParams) {
    const path = await receiveFile(request, machine.folder)
    if (machine.storeJob(() => new FileProgram(path), query.get('taskId') ?? '')) return {}
    rmSync(path)
    return false
  }

  async function moveHead(request: IncomingMessage) {
    const { action, z, Z = z, F = 300, autoHome, switch: source } = await readRecord(request)
    if (action === 'has_homed') return { state: machine.isHomed }
    if (action === 'coord') return { value: machine.height.place }
    if (action === 'light_source') return void (machine.lightSource = source)
    if (action === 'stop') return machine.height.stop()
    return action === 'goTo' && machine.moveHeight(Number(Z), Number(F), !!autoHome)
  }

  async function moveExtender(request: IncomingMessage) {
    const { action, u, f } = await readRecord(request)
    return action === 'goTo' && machine.platform.goTo(Number(u), Number(f))
  }

  function stop() {
    machine.stop()
    machine.platform.stop()
    return {}
  }

  const routes: Record<string, Route> = {
    'GET /device/machineInfo': () => aboutMachine(machine),
    async 'POST /device/machineInfo'(request) {
      const { deviceName } = await readRecord(request)
      machine.name = String(deviceName || machine.name)
    },
    'GET /device/workingInfo': () => ({
      timeModeWorking: Math.round(machine.usage.seconds),
      timeSystemWork: Math.round((performance.now() - machine.usage.since) / 1000),
      numOnlineWorking: machine.usage.jobs,
      numOfflineWorking: 0,
    }),
    'GET /device/runningStatus': () => ({ curMode: machine.status, curAlarmInfo: { alarm: [] } }),
    'GET /cnc/status': () => machine.status,
    async 'POST /config/get'(request) {
      const { kv } = await readRecord(request)
      return Object.fromEntries((kv as string[]).map((name) => [name, machine.settings[name]]))
    },
    async 'POST /config/set'(request) {
      const { kv } = await readRecord(request)
      Object.assign(machine.settings, kv)
    },
    async 'POST /peripheral/motion_control'(request) {
      return delays.obey(await readRecord(request))
    },
    'GET /peripheral/ext_purifier': () => {
      const exist = machine.hasPurifier
      const isOn = exist && machine.activity === 'job'
      return { exist, state: isOn ? 'on' : 'off', power: isOn ? 60 : 0, current: isOn ? 2.4 : 0 }
    },
    'GET /peripheral/gap': () => state(machine.isLidOpen),
    'GET /peripheral/machine_lock': () => state(machine.hasKey),
    async 'POST /processing/upload'(request, query) {
      if (query.get('gcodeType') === 'processing') return takeJob(request, query)
      return machine.takeFrame(await readFrame(request, query), query.get('operate') === 'upload')
    },
    'POST /processing/replace': async (request, query) => machine.replaceFrame(await readFrame(request, query)),
    'GET /processing/stop': stop,
    'POST /processing/stop': stop,
    'GET /processing/pause': () => machine.pause(),
    'GET /processing/progress': () => ({ time: Math.round(machine.seconds) }),
    'POST /focus/control': moveHead,
    'POST /extender/control': moveExtender,
    'GET /net/get_ap_list': () => NETWORKS,
    'GET /net/ifconfig': () => [
      { iface: 'lo', ip: '127.0.0.1' },
      { iface: 'wlan0', ip: machine.address },
    ],
    'POST /net/wifi_mode': (request) => tellNetwork(machine, request),
    async 'POST /net/set_wifi'(request) {
      const answer = await takeNetwork(machine, request)
      machine.report('WIFI', machine.wifi.name ? 'CONNNECT' : 'DISCONNECT')
      return answer
    },
    'GET /dev/log': () => gzipSync(machine.complaints.map((text) => `The job ${text}\n`).join('') || 'No complaints\n'),
  }

  const answer = answerRoutes(routes)
  return httpHandler((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    // Searches ask every model alike, and read the answer as it is.
    const about = pathname === '/system' && answerSystem(machine, searchParams)
    return about ? send(response, 200, about) : answer(request, response)
  })
}

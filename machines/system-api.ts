import { rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { gzipSync } from 'node:zlib'
import { answerSystem } from './discovery'
import type { Route } from './envelope'
import { type Answer, httpHandler, readText, receiveFile, send } from './http'
import { FileProgram } from './motion/program'
import { takeNetwork, tellNetwork } from './networks'
import type { ReportingMachine } from './reporting-machine'

export const NETWORKS = [
  { ssid: 'Studio 2.4', level: -61 },
  { ssid: 'Workshop', level: -48 },
  { ssid: 'Workshop', level: -70 },
  { ssid: 'Library', level: -77 },
]

export async function readRecord(request: IncomingMessage): Promise<Record<string, any>> {
  const record = JSON.parse((await readText(request)) || '{}')
  if (!record || typeof record !== 'object') throw new Error('the body is no record')
  return record
}

export const onOrOff = (isOn: boolean) => ({ state: isOn ? 'on' : 'off' })

export const aboutMachine = (machine: ReportingMachine) => ({
  deviceName: machine.name,
  sn: machine.serialNumber,
  mac: (answerSystem(machine, new URLSearchParams('action=mac')) as { mac: string }).mac,
  machineType: machine.modelName,
  machineSubType: '',
  laserPower: machine.power,
  firmware: { package_version: machine.version },
  ip: { 'wlan0-ip': machine.address, 'usb0-ip': '', 'eth0-0-ip': '' },
})

export const complaintsLog = ({ complaints }: ReportingMachine) =>
  gzipSync(complaints.map((text) => `The job ${text}\n`).join('') || 'No complaints\n')

/** What the machines that run a system of their own are asked alike. */
export const systemRoutes = (machine: ReportingMachine): Record<string, Route> => ({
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
  'GET /device/runningStatus': () => ({ curMode: machine.status, curAlarmInfo: { alarm: machine.alarms } }),
  async 'POST /config/get'(request) {
    const { kv } = await readRecord(request)
    return Array.isArray(kv) && Object.fromEntries(kv.map((name) => [name, machine.settings[name]]))
  },
  async 'POST /config/set'(request) {
    const { kv } = await readRecord(request)
    Object.assign(machine.settings, kv)
  },
  'GET /processing/pause': () => machine.pause(),
  'GET /processing/progress': () => ({ time: Math.round(machine.seconds) }),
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
  'GET /dev/log': () => complaintsLog(machine),
})

/** Keeps a job that is sent until the button is pressed. */
export async function takeJob(machine: ReportingMachine, request: IncomingMessage, query: URLSearchParams) {
  const path = await receiveFile(request, machine.folder)
  if (machine.storeJob(() => new FileProgram(path), query.get('taskId') ?? '')) return {}
  rmSync(path)
  return false
}

/** Searches ask every model alike, and read the answer as it is. */
export const besideSearches = (machine: ReportingMachine, answer: Answer) =>
  httpHandler((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const about = pathname === '/system' && answerSystem(machine, searchParams)
    return about ? send(response, 200, about) : answer(request, response)
  })

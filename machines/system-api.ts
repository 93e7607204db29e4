/*
 * Holds what the machines that run a system of their own answer alike, mostly as a table of routes
 * bound to one machine. A route is a function, or the wanted body together with a function that
 * answers it. Answers read the machine at the time of the call, and requests that change something
 * return false when refused. Jobs and searches stand outside the table: takeJob stores a file and
 * hands it to the machine, and besideSearches wraps a whole request handler.
 */
import { rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { gzipSync } from 'node:zlib'
import { answerSystem } from './discovery'
import { isRecord, isText, type Routes, type Wants } from './envelope'
import { type Answer, httpHandler, receiveFile, sendAnswer } from './http'
import type { SimulatedMachine } from './machine'
import { FileProgram } from './motion/program'
import { networkRoutes, wifiAddress } from './networks'
import type { ReportingMachine } from './reporting-machine'

/**
 * One name comes twice with different levels, and the list is not in order of strength, so its
 * readers have to cope with both.
 */
export const NETWORKS = [
  { ssid: 'Studio 2.4', level: -61 },
  { ssid: 'Workshop', level: -48 },
  { ssid: 'Workshop', level: -70 },
  { ssid: 'Library', level: -77 },
]

export const onOrOff = (isOn: boolean) => ({ state: isOn ? 'on' : 'off' })

/**
 * The MAC address comes from the same function that answers searches, so both ways of asking give
 * the same one.
 */
export const aboutMachine = (machine: ReportingMachine) => ({
  deviceName: machine.name,
  sn: machine.serialNumber,
  mac: (answerSystem(machine, { action: 'mac' }) as { mac: string }).mac,
  machineType: machine.modelName,
  machineSubType: '',
  laserPower: machine.power,
  firmware: { package_version: machine.version },
  ip: { 'wlan0-ip': wifiAddress(machine), 'usb0-ip': '', 'eth0-0-ip': '' },
})

/**
 * One line for each complaint. Without any the joined text is empty and the other sentence takes
 * its place, so the unpacked log always has a line.
 */
export const complaintsLog = ({ complaints }: ReportingMachine) =>
  gzipSync(complaints.map((text) => `The job ${text}\n`).join('') || 'No complaints\n')

/** Gives it another name, or the time of its clock. */
export function changeMachine(machine: ReportingMachine, { deviceName, syncTime }: Record<string, unknown>): boolean {
  // One of the two is enough. With syncTime alone the request is accepted and the name stays as it
  // was.
  if (!isText(deviceName) && !isText(syncTime)) return false
  machine.name = String(deviceName ?? machine.name)
  return true
}

/** Most keep their settings in several places, and want to know which is meant. */
export const USER_SETTINGS: Wants = { alias: ['config'], type: ['user'] }

/**
 * The two paths are parameters, as is the place that both bodies must name. Reading and writing
 * are all or nothing: one unknown name gives false for the whole request, and so does { taskId: 5
 * }, because taskId holds a text; nothing is changed then.
 */
export const settingRoutes = (
  machine: ReportingMachine,
  [read, write]: [string, string],
  place = USER_SETTINGS,
): Routes => ({
  [read]: { body: { ...place, kv: Array.isArray }, answer: ({ body }) => machine.tellSettings(body.kv) },
  [write]: { body: { ...place, kv: isRecord }, answer: ({ body }) => machine.keepSettings(body.kv) },
})

/** What the machines that run a system of their own are asked alike. */
export function systemRoutes(machine: ReportingMachine, place = USER_SETTINGS) {
  const networks = networkRoutes(machine)
  // Kept by itself because the table below replaces this route with one that calls it.
  const joining = networks['POST /net/set_wifi']
  return {
    'GET /device/machineInfo': () => aboutMachine(machine),
    'POST /device/machineInfo': { body: {}, answer: ({ body }) => changeMachine(machine, body) },
    'GET /device/workingInfo': () => ({
      timeModeWorking: Math.round(machine.usage.seconds),
      timeSystemWork: Math.round((performance.now() - machine.usage.since) / 1000),
      numOnlineWorking: machine.usage.jobs,
      numOfflineWorking: 0,
    }),
    'GET /device/runningStatus': () => ({ curMode: machine.status, curAlarmInfo: { alarm: machine.alarms } }),
    ...settingRoutes(machine, ['POST /config/get', 'POST /config/set'], place),
    'GET /processing/pause': () => machine.pause(),
    'GET /processing/progress': () => ({ time: Math.round(machine.seconds) }),
    'GET /net/get_ap_list': () => NETWORKS,
    'GET /net/ifconfig': () => [
      { iface: 'lo', ip: '127.0.0.1' },
      { iface: 'wlan0', ip: wifiAddress(machine) },
    ],
    ...networks,
    'POST /net/set_wifi': {
      ...joining,
      answer(call) {
        const reply = joining.answer(call)
        // Reported only once the original route has said "ok", so a failed attempt to join makes
        // no report. The reply itself is passed on unchanged.
        if (reply.result === 'ok') machine.report('WIFI', 'CONNNECT')
        return reply
      },
    },
    'GET /dev/log': () => complaintsLog(machine),
  } satisfies Routes
}

/** Keeps a job that is sent until the button is pressed. */
export async function takeJob(machine: ReportingMachine, request: IncomingMessage, taskId = '') {
  // The file is received in full before the machine is asked, which refuses, for example, while
  // another job waits for the button. A refused file is deleted at once, or it would stay in the
  // folder; an accepted one must remain, since the program is read from it.
  const path = await receiveFile(request, machine.folder)
  if (machine.storeJob(() => new FileProgram(path), taskId)) return {}
  rmSync(path)
  return false
}

/** Searches ask every model alike, and read the answer as it is. */
export const besideSearches = (machine: SimulatedMachine, answer: Answer) =>
  httpHandler((request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const isSearch = request.method === 'GET' && pathname === '/system'
    // Only GET /system is tried as a search. When answerSystem has nothing to say to the query,
    // the request goes on to the machine's own handler like any other.
    const about = isSearch && answerSystem(machine, Object.fromEntries(searchParams))
    return about ? sendAnswer(response, 200, about) : answer(request, response)
  })

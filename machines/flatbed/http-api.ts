import { rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { gzipSync } from 'node:zlib'
import { answerSystem } from '../discovery'
import { answerRoutes, bare, type Route } from '../envelope'
import { readText, receiveFile } from '../http'
import { FileProgram, TextProgram } from '../motion/program'
import { joinHome, takeNetwork, tellNetwork } from '../networks'
import type { BedPhotos } from './bed-photos'
import { BLADE_BASE, type FlatbedMachine } from './flatbed-machine'

const NETWORKS = 'Studio 2.4 : 61\nWorkshop : 88\nLibrary : 34\n'
/** The words about a frame must not come before the sender has read that it was accepted. */
const REPLY_LEAD = 20

/** Whoever sends a name puts it in quotes. */
const quoted = async (request: IncomingMessage) =>
  [...(await readText(request)).matchAll(/"(.*?)"/g)].map(([, text]) => text)

/** The HTTP interface of the flatbeds. No reply may carry a member "code": senders read that as a failure. */
export function createFlatbedHttpApi(machine: FlatbedMachine, photos: BedPhotos) {
  const { settings, usage, model } = machine
  const secondsOn = () => Math.round((performance.now() - usage.since) / 1000)

  function system(query: URLSearchParams): unknown {
    const action = query.get('action')
    if (action === 'get_dev_name') return machine.name
    if (action === 'get_task_number')
      return {
        offline_finished_number: 0,
        offline_unfinished_number: 0,
        online_finished_number: usage.jobs,
        online_unfinished_number: 0,
      }
    const about = answerSystem(machine, query)
    return action === 'version_v2'
      ? { ...about, version: { motion: machine.version }, sub_version: '' }
      : (about ?? false)
  }

  /** A frame starts by itself; what else is sent waits for the button. */
  async function takeProgram(request: IncomingMessage) {
    const text = await readText(request)
    if (!text.includes(model.frameHead!)) return machine.storeJob(() => new TextProgram(text))
    if (!machine.canFrame) return false
    setTimeout(() => machine.frame(text), REPLY_LEAD)
    return true
  }

  async function takeJob(request: IncomingMessage, taskId: string) {
    const path = await receiveFile(request, machine.folder)
    if (machine.storeJob(() => new FileProgram(path), taskId)) return true
    rmSync(path)
    return false
  }

  const work: Record<string, () => void> = {
    stop: () => machine.stop(),
    pause: () => machine.pause(),
    start: () => machine.state !== 'working' && machine.pressStart(),
  }

  const progress = () => ({ progress: Math.round(machine.jobProgress * 100), time: Math.round(machine.seconds) })

  /** A single command. */
  function obey(command: string): unknown {
    const [, base] = /^M105V([\d.]+)/.exec(command) ?? []
    if (base) machine.bladeBase = Number(base)
    else if (command.startsWith('M105')) return { result: String(machine.bladeBase) }
    else if (command.startsWith('M88')) machine.forgetProgress()
    else if (command.startsWith('$H')) return machine.move('G28\n')
    else if (/^G[01]\b/.test(command)) return machine.move(command + '\n')
    return true
  }

  function periphery(action: string | null): unknown {
    if (action === 'systemworktime') return String(secondsOn())
    if (action === 'laserworktime') return String(Math.round(usage.seconds))
    return action === 'laserhead' && (machine.activity === 'jog' ? 'homing' : 'normal')
  }

  const routes: Record<string, Route> = {
    'GET /system': (_, query) => system(query),
    async 'POST /system'(request, query) {
      const [name] = await quoted(request)
      if (query.get('action') !== 'set_dev_name' || !name) return false
      machine.name = name
    },
    'GET /getmachinetype': () => machine.serialNumber,
    'GET /getlaserpowertype': () => ({ result: model.watts }),
    'GET /peripherystatus': (_, query) => periphery(query.get('action')),
    'GET /getfilllight': () => ({ result: settings.fillLight }),
    'GET /setfilllight': (_, query) => {
      settings.fillLight = Number(query.get('brightness'))
    },
    'GET /getpurifiercontinue': () => ({ result: settings.purifierTimeout }),
    'GET /setpurifiercontinue': (_, query) => {
      settings.purifierTimeout = Number(query.get('timeout'))
    },
    'GET /getpurifiercheck': () => ({ result: settings.purifierCheck }),
    'GET /setpurifiercheck': (_, query) => {
      settings.purifierCheck = String(query.get('action'))
    },
    'GET /getlaserpower': () => ({ result: settings.laserPower }),
    'GET /setlaserpower': (_, query) => {
      settings.laserPower = Number(query.get('power'))
    },
    'GET /getBeepEnable': () => ({ result: settings.beep }),
    'GET /setBeepEnable': (_, query) => {
      settings.beep = String(query.get('beepEnable'))
    },
    'GET /getmode': () => settings.mode,
    'GET /mode': (_, query) => {
      settings.mode = String(query.get('mode'))
    },
    'GET /getconfig': (_, query) => {
      const { x = 0, y = 0 } = model.blade ?? {}
      return { result: -(query.get('key') === 'bladeoffsetx' ? x : y) }
    },
    'POST /config/get': () => ({}),
    'GET /sleepwakeup': () => {},
    'GET /removeupgradetag': () => {},
    'POST /setprintToolType': (_, query) => {
      machine.hasBlade = query.get('type') === 'Knife'
    },
    'GET /recoveryMotionoffsiteCali': () => {
      machine.bladeBase = BLADE_BASE
    },
    'GET /recoveryCamCali': () => photos.restoreGrid(),
    'GET /cnc/status': () => ({ STATUS: machine.status, taskId: machine.taskId }),
    'GET /cnc/cmd': (_, query) => obey(query.get('cmd') ?? ''),
    'GET /cnc/data'(_, query) {
      if (query.get('query') === 'progress') return progress()
      return work[query.get('action') ?? '']?.() ?? true
    },
    'POST /cnc/data'(request, query) {
      if (query.get('query') === 'progress') return progress()
      const isProgram = model.frameHead && query.get('zip') === 'false'
      return isProgram ? takeProgram(request) : takeJob(request, query.get('taskId') ?? '')
    },
    'GET /file': (_, query) =>
      query.get('action') === 'getlog'
        ? gzipSync(machine.complaints.map((text) => `The job ${text}\n`).join('') || 'No complaints\n')
        : photos.grid,
    async 'POST /file'(request) {
      const text = await readText(request)
      if (!Array.isArray(JSON.parse(text).points)) return false
      photos.grid = text
    },
    'GET /net': (_, query) =>
      query.get('action') === 'aplist' ? NETWORKS : { 'wlan0-ip': machine.address, 'usb0-ip': '', 'eth0-0-ip': '' },
    async 'POST /net'(request) {
      const [name = '', password = ''] = await quoted(request)
      joinHome(machine, name, password)
    },
    'POST /net/wifi_mode': (request) => tellNetwork(machine, request),
    'POST /net/set_wifi': (request) => takeNetwork(machine, request),
  }

  return answerRoutes(routes, bare)
}

/** The camera answers at a port of its own. */
export const createCameraApi = (machine: FlatbedMachine, photos: BedPhotos) =>
  answerRoutes({ 'GET /snap': () => photos.take(), 'GET /camera': () => machine.measure() }, bare)

/*
 * Turns HTTP requests into calls on one machine and its state into replies, from a table of shared
 * routes to which those of the model are added. Uploads come in at POST /cnc/data and become jobs
 * or frames, GET /cnc/data steers the work, and GET /cnc/cmd takes single commands. What requests
 * change is kept on the machine or in its bed photos, which the smaller camera interface uses as
 * well. Handlers answer false for what they turn down.
 */
import { rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { gzipSync } from 'node:zlib'
import { answerSystem } from '../discovery'
import {
  answerRoutes,
  bareAnswer,
  isNumber,
  isText,
  type Query,
  type Route,
  type Routes,
  type Wants,
} from '../envelope'
import { readText, receiveFile } from '../http'
import { FileProgram, TextProgram } from '../motion/program'
import { joinHome, networkRoutes, queriedNetworkRoutes, wifiAddress } from '../networks'
import { USER_SETTINGS } from '../system-api'
import type { BedPhotos } from './bed-photos'
import { BLADE_BASE, type FlatbedMachine } from './flatbed-machine'

const NETWORKS = 'Studio 2.4 : 61\nWorkshop : 88\nLibrary : 34\n'
/** The words about a frame must not come before the sender has read that it was accepted. */
const REPLY_LEAD = 20
/** The file by which photos of the bed are laid straight. */
const GRID = 'points.json'

/** "x,y,width,height" of what is to be measured. */
const isPlace = (value: unknown) => /^-?[\d.]+(,-?[\d.]+){3}$/.test(String(value))

/** A digit for each kind of job that the machine offers by itself. */
const isMode = (value: unknown) => /^[01]{4}$/.test(String(value))

/** Names in a request, each of them in quotes. */
const quoted = async (request: IncomingMessage) =>
  [...(await readText(request)).matchAll(/"(.*?)"/g)].map(([, text]) => text)

/** The HTTP interface of the flatbeds. No reply may carry a member "code": senders read that as a failure. */
export function createFlatbedHttpApi(machine: FlatbedMachine, photos: BedPhotos) {
  const { settings, usage, model } = machine
  const isNl1 = machine.modelName === 'NL1'
  const secondsOn = () => Math.round((performance.now() - usage.since) / 1000)

  function system(query: Query): unknown {
    const { action } = query
    if (action === 'get_dev_name') return machine.name
    if (action === 'get_task_number')
      return {
        offline_finished_number: 0,
        offline_unfinished_number: 0,
        online_finished_number: usage.jobs,
        online_unfinished_number: 0,
        online_official_material_number: usage.jobs,
        online_unofficial_material_number: 0,
      }
    // Answers shared with other machines come first; an unknown action leaves nothing there and
    // ends as false. For version_v2 the own `version` must follow the spread, or a member of that
    // name in the shared answer would win.
    const about = answerSystem(machine, query)
    if (action === 'version_v2' && machine.isOlder) return { master_h3_laserservice: machine.version }
    return action === 'version_v2'
      ? { ...about, version: { motion: machine.version }, sub_version: '' }
      : (about ?? false)
  }

  /** A frame starts by itself; what else is sent waits for the button. */
  async function takeProgram(request: IncomingMessage) {
    const text = await readText(request)
    // The assertion on `frameHead` holds because POST /cnc/data comes here only for a model that
    // has one.
    if (!text.includes(model.frameHead!) || machine.holdsFrames) return machine.storeJob(() => new TextProgram(text))
    // This decides the reply, but `frame` checks again after the delay, since the lid or the state
    // may have changed by then. A sleeping machine also gets true here, and `frame` then does
    // nothing.
    if (!machine.canFrame) return false
    setTimeout(() => machine.frame(text), REPLY_LEAD)
    return true
  }

  async function takeJob(request: IncomingMessage, taskId: string) {
    const path = await receiveFile(request, machine.folder)
    // The file stays in the folder when the job is accepted, because the program is opened from
    // its path. An open lid or a sleeping machine refuses it, and then the file is removed. An
    // upload that is empty or breaks off has already been cleaned up by `receiveFile`, which
    // throws.
    if (machine.storeJob(() => new FileProgram(path), taskId)) return true
    rmSync(path)
    return false
  }

  // While the machine works, `pressStart` would pass the press on to the base class, so `start` is
  // held back then. On a sleeping machine it just wakes it, and the job needs a second start.
  const work: Record<string, () => void> = {
    stop: () => machine.stop(),
    pause: () => machine.pause(),
    ...(isNl1 && { start: () => machine.state !== 'working' && machine.pressStart() }),
  }

  // A share of 0.374 is sent as 37. After a finished job it stays at 100 until M88 S0 or the next
  // stored job resets it.
  const progress = () => ({ progress: Math.round(machine.jobProgress * 100), time: Math.round(machine.seconds) })

  /** A single command. */
  function obey(command: string): unknown {
    const [, base] = /^M105V([\d.]+)$/.exec(command) ?? []
    // `base` is still text, so "0" counts as given. M105V20.5 sets 20.5, and the next blade
    // program then meets the material at -1 + 20.5 - 21 = -1.5 mm.
    if (base) machine.bladeBase = Number(base)
    else if (command === 'M105') return { result: String(machine.bladeBase) }
    else if (command === 'M88 S0') machine.forgetProgress()
    else if (command === '$H') return machine.move('G28\n')
    else if (/^G[01] /.test(command)) return machine.move(command + '\n')
    else return /^(M110 S1[25]|M13 S\d+ S\d+)$/.test(command)
    return true
  }

  // The keys also serve as the list of actions that the route accepts, so a new entry needs no
  // change there.
  const PERIPHERY: Record<string, () => string> = {
    systemworktime: () => String(secondsOn()),
    // Grows when a job finishes, so a running or stopped job is not in it.
    laserworktime: () => String(Math.round(usage.seconds)),
    ...(isNl1 && { laserhead: () => (machine.activity === 'jog' ? 'homing' : 'normal') }),
  }

  // The inner function reads the setting at the time of the request, not when the table is built.
  const setting =
    (name: keyof typeof settings): Route =>
    () => ({ result: settings[name] })
  // `set` receives the value as text; settings kept as numbers must be converted by the caller.
  const setter = (name: string, wanted: Wants[string], set: (value: string) => void): Route => ({
    query: { [name]: wanted },
    answer({ query }) {
      set(query[name])
    },
  })

  const nl1Routes: Routes = {
    'GET /getlaserpowertype': () => ({ result: model.watts }),
    'GET /setfilllight': setter('brightness', isNumber, (value) => {
      settings.fillLight = Number(value)
    }),
    'GET /getBeepEnable': setting('beep'),
    'GET /setBeepEnable': setter('beepEnable', ['0', '1'], (value) => {
      settings.beep = value
    }),
    'GET /mode': setter('mode', isMode, (value) => {
      settings.mode = value
    }),
    'GET /sleepwakeup': () => machine.wake(),
    'GET /removeupgradetag': () => {},
    'POST /setprintToolType': setter('type', ['Knife', 'Laser'], (value) => {
      // Read when an interpreter is created, so a program already running keeps its tool.
      machine.hasBlade = value === 'Knife'
    }),
    'GET /recoveryMotionoffsiteCali': setter('type', ['V'], () => {
      machine.bladeBase = BLADE_BASE
    }),
    'GET /recoveryCamCali': () => photos.restoreGrid(),
    'POST /file': {
      query: { action: ['upload'], filename: [GRID] },
      async answer({ request }) {
        const text = await readText(request)
        // Text that is no JSON throws here, before the old grid is replaced. The text itself is
        // kept, not the parsed object.
        if (!Array.isArray(JSON.parse(text).points)) return false
        photos.grid = text
      },
    },
    ...queriedNetworkRoutes(machine, false),
  }
  const hw1Routes: Routes = {
    'GET /getpurifiercheck': setting('purifierCheck'),
    'GET /setpurifiercheck': setter('action', ['enable', 'disable'], (value) => {
      settings.purifierCheck = value
    }),
    'GET /getlaserpower': setting('laserPower'),
    'GET /setlaserpower': setter('power', isNumber, (value) => {
      settings.laserPower = Number(value)
    }),
    'POST /config/get': { body: { ...USER_SETTINGS, kv: Array.isArray }, answer: () => ({}) },
    ...networkRoutes(machine),
  }

  const routes: Routes = {
    'GET /system': ({ query }) => system(query),
    'POST /system': {
      query: { action: ['set_dev_name'] },
      async answer({ request }) {
        // The first text in quotes is the name. Without one, or with an empty pair of quotes, the
        // old name stays.
        const [name] = await quoted(request)
        if (!name) return false
        machine.name = name
      },
    },
    'GET /getmachinetype': () => machine.serialNumber,
    'GET /peripherystatus': {
      query: { action: Object.keys(PERIPHERY) },
      answer: ({ query }) => PERIPHERY[query.action](),
    },
    'GET /getfilllight': setting('fillLight'),
    'GET /getpurifiercontinue': setting('purifierTimeout'),
    'GET /setpurifiercontinue': setter('timeout', isNumber, (value) => {
      settings.purifierTimeout = Number(value)
    }),
    'GET /getmode': () => settings.mode,
    'GET /getconfig': {
      query: { key: ['bladeoffsetx', 'bladeoffsety'] },
      answer({ query }) {
        const { x = 0, y = 0 } = model.blade ?? {}
        // The sign is turned round: the NL1 blade at 21.5 and 0.5 is reported as -21.5 and -0.5.
        // Without a blade both count as 0.
        return { result: -(query.key === 'bladeoffsetx' ? x : y) }
      },
    },
    'GET /cnc/cmd': { query: { cmd: isText }, answer: ({ query }) => obey(query.cmd) },
    'GET /cnc/status': () => ({ STATUS: machine.status, taskId: machine.taskId }),
    'GET /cnc/data'({ query }) {
      if (isNl1 && query.query === 'progress') return progress()
      // `hasOwn` keeps out a missing action and names such as "constructor" that objects inherit.
      // The reply is true once the call is made, even if it changed nothing.
      return Object.hasOwn(work, query.action) && (work[query.action](), true)
    },
    'POST /cnc/data'({ request, query }) {
      if (isNl1 && query.query === 'progress') return progress()
      const isUpload = query.action === 'upload' && query.id === '-1' && (isNl1 || query.zip === 'false')
      if (!isUpload) return false
      // NL1 takes unzipped uploads as text, which may be a frame, and other uploads as files. HW1
      // has no `frameHead`, so its uploads are always files. A text program carries no task id,
      // and storing it clears the last one.
      const isProgram = model.frameHead && query.zip === 'false'
      return isProgram ? takeProgram(request) : takeJob(request, query.taskId ?? '')
    },
    'GET /file'({ query }) {
      if (query.action === 'getlog')
        return gzipSync(machine.complaints.map((text) => `The job ${text}\n`).join('') || 'No complaints\n')
      return query.action === 'download' && query.filename === GRID && photos.grid
    },
    'GET /net': {
      query: { action: ['aplist', 'ifconfig'] },
      answer: ({ query }) =>
        query.action === 'aplist' ? NETWORKS : { 'wlan0-ip': wifiAddress(machine), 'usb0-ip': '', 'eth0-0-ip': '' },
    },
    'POST /net': {
      query: { action: ['connsta'] },
      async answer({ request }) {
        // Order decides: first the name, then the password, which is empty for a network sent
        // without one.
        const [name = '', password = ''] = await quoted(request)
        return joinHome(machine, name, password)
      },
    },
    ...(isNl1 ? nl1Routes : hw1Routes),
  }

  // Entries spread later win over those with the same key, so the second set of network routes
  // replaces what it shares with the first.
  const answerAll = answerRoutes({ ...routes, ...(isNl1 && queriedNetworkRoutes(machine, true)) }, bareAnswer)
  const answerOlder = answerRoutes(routes, bareAnswer)
  // Chosen anew for each request, so switching `isOlder` on the panel works without a restart.
  return (...call: Parameters<typeof answerAll>) => (machine.isOlder ? answerOlder : answerAll)(...call)
}

/** The camera answers at a port of its own. */
export const createCameraApi = (machine: FlatbedMachine, photos: BedPhotos) =>
  answerRoutes(
    {
      'GET /snap': { query: { stream: ['0'] }, answer: () => photos.take() },
      'GET /camera': { query: { focus: isPlace }, answer: () => machine.measure() },
    },
    bareAnswer,
  )

import { rmSync } from 'node:fs'
import { answerSystem } from '../discovery'
import { answerRoutes, bare, type Route } from '../envelope'
import { readBytes, readText, receiveFile } from '../http'
import { FileProgram } from '../motion/program'
import { takeNetwork, tellNetwork } from '../networks'
import type { BoardUpdates } from './boards'
import type { Bz1Machine } from './bz1-machine'

const LARGEST_FIRMWARE = 64 * 1024 ** 2
const NETWORKS = [
  { ssid: 'Studio 2.4', level: 61 },
  { ssid: 'Workshop', level: 88 },
  { ssid: 'Library', level: 34 },
]

/** The machine's HTTP interface: files come in here, and the search asks who it is. */
export function createHttpApi(machine: Bz1Machine, boards: BoardUpdates) {
  const routes: Record<string, Route> = {
    'GET /system'(_, query) {
      if (query.get('action') === 'socket_conn_num') return String(machine.clients)
      if (query.get('action') === 'get_upgrade_progress') return boards.progress
      return answerSystem(machine, query) ?? false
    },
    async 'POST /upload'(request, query) {
      const name = query.get('filename') ?? ''
      switch (name) {
        case 'frame.gcode':
          return machine.storeFrame(await readText(request))
        case 'tmp.gcode': {
          const path = await receiveFile(request, machine.folder)
          const isTaken = machine.keepJob(() => new FileProgram(path))
          if (!isTaken) rmSync(path)
          return isTaken
        }
        default:
          return boards.keep(name, await readBytes(request, LARGEST_FIRMWARE))
      }
    },
    'GET /burn': (_, query) => boards.burn(query.get('code')),
    'GET /parts': (_, query) => boards.passOn(query.get('machine')),
    'GET /gcode/logs.txt': () => machine.complaints.map((text) => `The job ${text}\n`).join('') || 'No complaints\n',
    'GET /net/get_ap_list': () => NETWORKS,
    'POST /net/wifi_mode': (request) => tellNetwork(machine, request),
    'POST /net/set_wifi': (request) => takeNetwork(machine, request),
    'POST /net/setWifi': (request) => takeNetwork(machine, request),
  }
  return answerRoutes(routes, (data) => bare(data === undefined ? true : data))
}

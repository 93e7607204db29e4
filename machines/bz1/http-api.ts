/*
 * Maps HTTP paths to the machine and its boards. An upload is sorted by its file name into a
 * frame, a job or firmware, and other routes start the burning of a board, pass firmware on, or
 * report state. Return values of the handlers become the bare answers.
 */
import { rmSync } from 'node:fs'
import { answerSystem } from '../discovery'
import { answerRoutes, bareAnswer, isText, type Routes } from '../envelope'
import { readBytes, readText, receiveFile } from '../http'
import { FileProgram } from '../motion/program'
import { networkRoutes } from '../networks'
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
  // Functions rather than values, so each request reads the present state. Actions not listed here
  // fall through to the general system answer, and to false if that has none.
  const SYSTEM: Record<string, () => unknown> = {
    socket_conn_num: () => String(machine.clients),
    get_upgrade_progress: () => boards.progress,
  }
  // Held in a variable because the routes spread it and also offer its set_wifi handler under a
  // second path.
  const networks = networkRoutes(machine)
  const routes: Routes = {
    'GET /system': ({ query }) =>
      Object.hasOwn(SYSTEM, query.action) ? SYSTEM[query.action]() : (answerSystem(machine, query) ?? false),
    'POST /upload': {
      query: { filename: isText },
      async answer({ request, query: { filename } }) {
        switch (filename) {
          case 'frame.gcode':
            return machine.storeFrame(await readText(request))
          case 'tmp.gcode': {
            const path = await receiveFile(request, machine.folder)
            // The job reads from the received file, so the file must stay on disk once the job is
            // taken; a refused one is deleted.
            const isTaken = machine.keepJob(() => new FileProgram(path))
            if (!isTaken) rmSync(path)
            return isTaken
          }
          default:
            return boards.keep(filename, await readBytes(request, LARGEST_FIRMWARE))
        }
      },
    },
    'GET /burn': { query: { code: isText }, answer: ({ query }) => boards.burn(query.code) },
    'GET /parts': { query: { machine: isText }, answer: ({ query }) => boards.passOn(query.machine) },
    'GET /gcode/logs.txt': () => machine.complaints.map((text) => `The job ${text}\n`).join('') || 'No complaints\n',
    'GET /net/get_ap_list': () => NETWORKS,
    ...networks,
    'POST /net/setWifi': networks['POST /net/set_wifi'],
  }
  // A handler that returns nothing is answered with true, while an explicit false stays false.
  return answerRoutes(routes, (data) => bareAnswer(data === undefined ? true : data))
}

import { fieldsOf, findForPage, firmwareCalls, passChecks, readSettings, type Link } from '@lathmere/framework'
import { markBurner } from './camera-marks'
import { MEASURE_CHECKS } from './checks'
import { readHeads } from './fitted-heads'
import { forgetFrame, startFrame } from './framing'
import { awaitHead, goHome, jog, moveHead } from './head-moves'
import { headRecords } from './head-records'
import { findHome, hasLostHome } from './homing'
import type { Nl3, Nl3Driver } from './info'
import { freeButton, MARKING, markPoints } from './marking'
import { measureHeight } from './measuring'
import { endInkTest, INK_TEST, testInk, type TestPlace } from './print-head'
import { readLine } from './reports'
import { sendPackedJob, sendProgram } from './sending'
import { openSession } from './session'
import { isFree, readState } from './state'
import { stopWork } from './stopping'

export function connect(machine: Nl3, link: Link): Nl3Driver {
  const session = openSession(machine, link)
  const { calls, accessories } = session
  link.closed.addEventListener('abort', () => forgetFrame(session))
  return {
    accessories,
    read: (line) => readLine(session, line),
    readState: () => readState(session),
    isFree: () => isFree(session),

    send: (job, run, transfer) => sendPackedJob(session, job, run, transfer),
    sendProgram: (path, tool, transfer, around) => sendProgram(session, path, tool, transfer, around),
    frame: (program, job) => startFrame(session, program, job),
    stop: () => stopWork(session),
    pause: calls.pause,
    secondsUsed: calls.secondsUsed,
    errandEnds: {
      [MARKING]: () => freeButton(session),
      [INK_TEST]: (place) => endInkTest(session, place as TestPlace),
    },

    readHeads: () => readHeads(session),
    headRecords: headRecords(session),
    countHeads: calls.headCounts,
    hasInkHead: calls.hasInkHead,
    testInk: (place) => testInk(session, place),

    headPlace: calls.headPlace,
    moveHead: (place) => moveHead(session, place),
    jog: (axis, way) => jog(session, axis, way),
    awaitHead: () => awaitHead(session),
    goHome: () => goHome(session),
    isHoming: calls.isHoming,
    hasLostHome: () => hasLostHome(session),
    findHome: () => findHome(session),
    markPoints: (onPoint, signal) => markPoints(session, onPoint, signal),
    markBurner: markBurner(machine),

    measureHere: () => measureHeight(session),
    measureAt: (place) => measureHeight(session, place),
    async focus(point) {
      const { editor } = machine.app
      await passChecks(machine, MEASURE_CHECKS, { page: editor.page })
      const distance = await findForPage(machine, () => measureHeight(session, point))
      if (distance !== undefined) await editor.changePage('focalLen', distance)
    },

    async rename(deviceName) {
      // A refusal comes as an answer here.
      const { code } = fieldsOf(await calls.rename({ data: { deviceName } }))
      if (code) throw new Error(`the machine has refused its name: ${code}`)
    },
    configure: (kv) => calls.setConfigs({ data: { kv } }),
    readFlameAlarm: () => readSettings(calls, ['flameLevelHLSelect']),
    listNetworks: calls.listNetworks,
    readLog: calls.log,
    readVersion: () => calls.version(),
    firmware: firmwareCalls(calls),
  }
}

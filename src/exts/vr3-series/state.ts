import { PROCESSING_EVENT } from '@lathmere/common'
import { readSettings, unlessSilent, type Report, type Status } from '@lathmere/framework'
import { askDelays } from '../vr/light'
import { nextState, stateOf } from '../vr/words'
import { SETTINGS } from './http-api'
import type { Vr3Session } from './session'

const { IDLE, SLEEP, AUTOFOCUS, MEASURE, PAUSE_PROCESS, CANCEL_PROCESS } = PROCESSING_EVENT

/** States besides those of jobs and frames, by the machine's words for them. */
const OWN_STATES: Readonly<Record<string, Status | undefined>> = {
  P_SLEEP: SLEEP,
  P_AUTOFOCUS: AUTOFOCUS,
  P_MEASURE: MEASURE,
  FOCUS_STARTED: AUTOFOCUS,
  FOCUS_STOPED: IDLE,
  FOCUS_FINISHED: IDLE,
  MEASURE_START: MEASURE,
  MEASURE_FINISHED: IDLE,
}

export const isHeadBusy = (status: Status): boolean => status === AUTOFOCUS || status === MEASURE

/** The state after a report; nothing when it does not speak of one. */
export function stateAfter(status: Status, report: Report): Status | undefined {
  const { module, type, info } = report
  if (module !== 'STATUS_CONTROLLER') return undefined
  if (type !== 'MODE_CHANGE') return OWN_STATES[type] ?? nextState(status, report)
  const mode = typeof info === 'string' ? info : info.mode
  if (mode === 'P_SLEEP') return SLEEP
  return status === SLEEP || (isHeadBusy(status) && mode === 'P_IDLE') ? IDLE : undefined
}

/** Asks the machine what it does, and for its settings and parts: those may come later, and hold from then on. */
export async function readState(session: Vr3Session): Promise<void> {
  const { machine, calls } = session
  const before = session.reportedStates
  const [status, delays, isCut] = await Promise.all([
    calls.status(),
    askDelays(machine, calls),
    // No answer doesn't mean that it is gone: the next job would take its place.
    calls.hasLostJob().catch(() => !!machine.info.hasLostJob),
    unlessSilent(machine, readSettings(calls, SETTINGS).then(machine.update)),
    unlessSilent(
      machine,
      calls.parts().then((parts) => machine.update({ ...parts, openSensors: undefined })),
    ),
  ])
  // The machine does not go on before both light sources meet.
  const hasLostJob = isCut && machine.info.secondOffsetFlag !== false
  let state = hasLostJob ? PAUSE_PROCESS : (OWN_STATES[status.mode] ?? stateOf(status))
  // Somebody else has given the lost job up: after a pause "idle" would pass for its good end.
  if (state === IDLE && machine.info.hasLostJob && machine.info.status === PAUSE_PROCESS) state = CANCEL_PROCESS
  const packages = [{ contentId: machine.model.firmwareContentId!, contentVersion: machine.info.version }]
  const known = { delays, hasLostJob, packages }
  machine.update({ ...known, ...(before === session.reportedStates && { status: state }) })
}

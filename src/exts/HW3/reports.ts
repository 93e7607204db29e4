import { isWorking, readReport, type Alarm } from '@lathmere/framework'
import { freeLid } from './lid-lock'
import type { Hw3Session } from './session'

const KEY_LOST = { code: 'M53 S0', msg: 'device.hw3.error.m53_s0' } satisfies Alarm

/** Codes under which the extinguisher's reports are counted. */
const EXTINGUISHER: Readonly<Record<string, string | undefined>> = {
  'FIREBOX_V1_5..AUTO_EXTINGUISH': 'F3',
  'FIREBOX_V1_5..MANUAL_EXTINGUISH': 'F4',
  // The machine spells it so.
  'BOARDS.CONNNECT.ext_firebox_esp32V1_5': 'U1',
}

/** Takes a line that the machine has sent by itself. */
export function readLine(session: Hw3Session, line: string): void {
  const { machine, accessories, common } = session
  common.read(line)
  freeLid(session)
  const report = readReport(line)
  if (!report) return
  const { module, type, info, key } = report
  if (module === 'USB_KEY') turnKey(session, type === 'CONNECT')
  const x = EXTINGUISHER[key]
  if (x) machine.app.track('getFireBox', { x })
  if (typeof info === 'string') accessories.read({ type, info })
}

/** Without its safety key the machine burns nothing, and takes no job. */
function turnKey({ machine, upload }: Hw3Session, hasKey: boolean): void {
  machine.update({ hasKey })
  if (hasKey) return
  if (isWorking(machine)) machine.alarms.raise(KEY_LOST)
  else machine.app.showToast('device.hw3.usb_key_lost', 'warning')
  upload?.abort(new Error('the safety key is missing'))
}

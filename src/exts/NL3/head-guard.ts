import { HEAD_CODE, PROCESSING_MODE as MODE } from '@lathmere/common'
import { nameElsewhere, type Check, type Page, type Reactions } from '@lathmere/framework'
import { calibratedHead } from './head-records'
import { HEADS } from './heads'
import type { Nl3 } from './info'
import { headOf } from './job/tasks'

/**
 * Whether the fitted head may work. One that is new to the machine may, unless the user wants to calibrate it first.
 */
async function mayUseHead(machine: Nl3, signal?: AbortSignal): Promise<boolean> {
  const { app, driver, info } = machine
  if (!driver || info.isCalibrating) return true
  const identity = await driver.headRecords.identify()
  if (identity === 'known') return true
  if (identity === 'nameless') {
    app.showToast('device.nl2.no_sn_code', 'warning')
    return false
  }
  if (!calibratedHead(info.active)) {
    app.showToast('device.nl2.check_need_calibration.new_process_calibration')
    return true
  }
  const answer = await app.ask(
    {
      machineName: nameElsewhere(machine),
      title: 'device.nl2.check_need_calibration.process_calibration',
      content: 'device.nl2.check_need_calibration.new_process_calibration',
      yes: 'device.nl2.check_need_calibration.calibration',
      no: 'device.nl2.check_need_calibration.stop_calibration',
    },
    signal,
  )
  if (answer === 'yes') machine.update({ isCalibrating: true })
  return answer === 'no'
}

/** The check before a job, or before marks that the laser burns. */
export const calibrated: Check<Nl3> = {
  name: 'calibSnCode',
  refuses: async (machine, { run, signal }) =>
    (!run || run.programs.some((program) => HEADS[headOf(program)].isActive)) && !(await mayUseHead(machine, signal)),
}

const KNIVES: readonly number[] = [HEAD_CODE.CUT, HEAD_CODE.DISC]

/** Knives are calibrated elsewhere: whoever turns to their mode should know in time. */
async function pageChanged({ driver, info, app }: Nl3, { mode }: Page, before?: Page): Promise<void> {
  const isTurnedTo = mode === MODE.KNIFE_COMBINE && before?.mode !== mode
  if (!isTurnedTo || !driver || info.isCalibrating || !KNIVES.includes(info.active)) return
  try {
    if ((await driver.headRecords.identify()) === 'new')
      app.show({ key: 'mobile.device.nl2.use_pc_calibrate', type: 'warning', options: { duration: 5000 } })
  } catch (error) {
    app.log.warn('nobody knows whether the knife is calibrated', error)
  }
}

export const HEAD_REACTIONS: Reactions<Nl3> = {
  connected: (machine) => mayUseHead(machine, machine.link?.closed),
  pageChanged,
}

import { PROCESSING_EVENT, PROCESSING_MODE } from '@lathmere/common'
import {
  BASE_CHECKS,
  COMMON_PROCESS_CHECKS,
  guard,
  processCheckNames,
  walkBorderCheckNames,
  type CheckEntry,
  type CheckTable,
  type DeviceExt,
  type GuardOptions,
} from '@lathmere/framework'
import { LASER_POWER, LOCATE_MODE } from './constants'
import { TkExt } from './ext'
import { TkFirmware } from './firmware'
import { TkGcodeBuilder } from './gcode-builder'

const inform = (key: string) => (ext: DeviceExt) => ext.message.info(`device.process.${key}`)

const inState = (state: string, key: string): CheckEntry => ({
  check: (ext) => ext.deviceInfo.currentStatus === state,
  handler: inform(key),
})

/** What may stand in the way of an action. */
export const TK_CHECKS = {
  ...BASE_CHECKS,
  waiting: inState(PROCESSING_EVENT.BEFORE_START, 'in_processing_ready_status'),
  processing: inState(PROCESSING_EVENT.START_PROCESS, 'in_processing_status'),
  paused: inState(PROCESSING_EVENT.PAUSE_PROCESS, 'in_pause_processing_status'),
  sdCard: {
    check: async (ext) => (ext as TkExt).isWifiConnect && !(await ext.apis!.getSDCardStatus()),
    handler: inform('no_tf_card'),
  },
  isWorking: {
    check: async (ext) => !(await ext.apis!.getWorkingSta()),
    handler: inform('device_is_working'),
  },
  disallowExport: {
    check: (ext) => isCylinderWithCross(ext as TkExt),
    handler: inform('cylinder_red_cross_warning_tip'),
  },
} satisfies CheckTable

export type TkCheck = keyof typeof TK_CHECKS

/** The strongest head hides the cross on a cylinder. */
export const isCylinderWithCross = ({ deviceInfo, processingMode }: TkExt): boolean =>
  processingMode === PROCESSING_MODE.LASER_CYLINDER &&
  deviceInfo.gMode === LOCATE_MODE.RED_CROSS &&
  Number(deviceInfo.power) === LASER_POWER.FORTY

export const tkGuard = (names: TkCheck[], result?: GuardOptions['result']): GuardOptions => ({
  table: TK_CHECKS,
  names,
  result,
})

const forJob: GuardOptions = { table: COMMON_PROCESS_CHECKS, names: (ext) => processCheckNames(ext) }
const forFraming: GuardOptions = { table: COMMON_PROCESS_CHECKS, names: (ext) => walkBorderCheckNames(ext) }

// The last guard of a method is the first to ask.
guard(TkExt, 'exportGcode', tkGuard(['connect', 'isWorking', 'disallowExport']))
guard(TkExt, 'exportGcode', forJob)
guard(TkExt, 'intoProcessing', forJob)
guard(TkExt, 'isDeviceIdle', tkGuard(['connect', 'isWorking'], 'callbacks'))
guard(TkExt, 'startWalkBorder', tkGuard(['connect', 'sdCard', 'isWorking']))
guard(TkExt, 'startWalkBorder', forFraming)
guard(TkExt, 'uploadGCode', tkGuard(['connect', 'sdCard', 'isWorking', 'flammability'], 'callbacks'))
guard(TkExt, 'restartProcessing', tkGuard(['connect', 'sdCard'], 'callbacks'))
guard(TkFirmware, 'download', {
  ...tkGuard(['connect', 'isWorking']),
  overrides: { connect: { handler: (ext) => ext.message.info('device.firmware.empty_ext') } },
})
guard(TkGcodeBuilder, 'walkBorderGcode', forFraming)

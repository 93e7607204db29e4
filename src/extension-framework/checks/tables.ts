/*
 * Two tables of conditions that can hold up a job, each paired with a handler that tells the user.
 * A check that answers true has found an obstacle, and false lets the work go on. Some checks ask
 * the user first: their promise resolves with nothing to go on, or rejects to end the sequence,
 * which is why their handlers are empty. The checks only read the extension's state, apart from
 * the flammability question, which raises a flag while it is open and can switch the flame alarm
 * on.
 */
import { PROCESS_MESSAGE_KEYS, PROCESSING_MODE, UI_EVENT } from '@/common/enums'
import type { DeviceExt } from '../core/device-ext'
import { isOutOfProcessingArea } from '../job/areas'
import { findOverscanBox } from './overscan'
import type { CheckEntry, CheckTable } from './runners'

const inform = (key: string) => (ext: DeviceExt) => ext.showMessage({ key, contentI18nKey: key, type: 'info' })

const askForMachine = inform('device.status.please_connect_device')

/** Asks before a job burns slowly at high power with nothing watching for flames. */
function flammabilityCheck(ext: DeviceExt): Promise<boolean> | boolean {
  // DeviceExt answers true for the alarm by default, so the question appears only for models that
  // override checkIsFlameAlarmOpen.
  if (ext.checkIsFlameAlarmOpen() || !ext.checkIsFlammability()) return false
  const { dialog, t, sensorsTrack } = ext.appContext
  const text = (part: string) => t(`device.flame_alarm.detected.${part}`)
  ext.isShowingFlammability = true
  return new Promise<boolean>((resolve) => {
    dialog.warning({
      name: 'fireWarning',
      title: text('title'),
      content: text('content'),
      positiveText: text('positive_text'),
      negativeText: text('negative_text'),
      closable: true,
      closeOnEsc: false,
      maskClosable: false,
      // The connection is looked up again because the machine may have gone while the dialog was
      // open. The message is shown here since this entry's handler does nothing.
      onPositiveClick() {
        if (!ext.connected) askForMachine(ext)
        resolve(!ext.connected)
      },
      // Refusing to burn unwatched switches the alarm on first; the job goes on only once the
      // machine has accepted that.
      async onNegativeClick() {
        sensorsTrack('dialogOperation', { name: 'safetyWarn', msg: text('content'), type: 'enableFire' })
        try {
          await ext.openFlameAlarm()
          resolve(false)
        } catch (error) {
          ext.logError('the flame alarm could not be switched on', error)
          ext.message.error('device.flame_alarm.open_fail')
          // The user has just refused to burn without it.
          resolve(true)
        }
      },
      onClose: () => resolve(true),
    })
  }).finally(() => (ext.isShowingFlammability = false))
}

/** What every model checks. */
export const BASE_CHECKS = {
  connect: { check: (ext) => !ext.connected, handler: askForMachine },
  flammability: { check: flammabilityCheck, handler: () => undefined },
} satisfies CheckTable

/** Lets the user go on, or raises what ends the sequence without a further message. */
const ask = (show: (goOn: () => void, stop: () => void) => void, refusal: string): Promise<void> =>
  new Promise((resolve, reject) => show(resolve, () => reject(new Error(refusal))))

function isOutside(ext: any, args: any[]): boolean {
  if (ext.isIgnoreBoundary) return false
  const isWalkBorder = args.some((arg) => arg?.isWakBorder)
  // The copy keeps the new start below out of the object that getCurrentArea hands over.
  const current = { ...ext.getCurrentArea(ext.processingMode, isWalkBorder).current }
  if (ext.processingMode === PROCESSING_MODE.LASER_CYLINDER) {
    // Without the roller the area starts at 0/0. A roller axis given as a number, say 42, moves
    // startX to 42 and leaves startY; an object sets both, with 0 for a missing one. With no axis
    // known the area keeps its own start.
    const axis = ext.isRoller ? ext.centralAxis?.centralAxisPosition : { startX: 0, startY: 0 }
    if (typeof axis === 'number') current.startX = axis
    else if (axis) Object.assign(current, { startX: axis.startX ?? 0, startY: axis.startY ?? 0 })
  }
  return isOutOfProcessingArea({ ext, current })
}

/**
 * Stands in the table under two names. Job data that was never calculated counts as empty, just
 * like a total of 0.
 */
const noElements: CheckEntry = {
  check: (ext) => !ext.dataParser?.elementsTotal,
  handler: inform(PROCESS_MESSAGE_KEYS.no_elements),
}

/** What guards a job, a framing or an export. */
export const COMMON_PROCESS_CHECKS = {
  paramsHasSet: {
    check(ext) {
      const { tips, data, ids } = ext.util.checkDefaultElement() ?? {}
      if (!tips) return false
      return ask(
        (goOn, stop) =>
          ext.appContext.dialog.info({
            title: ext.formatMsg('device.modal.tip'),
            content: ext.formatMsg(tips, { cutPressure: data }),
            negativeText: ext.formatMsg('device.process.before_process_default_data_tips_cancel'),
            positiveText: ext.formatMsg('device.process.before_process_default_data_tips_confirm'),
            zIndex: 4000,
            closable: false,
            onNegativeClick: goOn,
            // The confirming button ends the job and opens the parameters of the elements found;
            // the other one goes on with the default values.
            onPositiveClick() {
              ext.emit(UI_EVENT.SET_PARAMETERS, ids)
              stop()
            },
          }),
        'cancel default data tips.',
      )
    },
    handler: () => undefined,
  },
  boundary: { check: isOutside, handler: inform(PROCESS_MESSAGE_KEYS.element_out_zoom) },
  rotateMultiple: {
    check(ext) {
      if (ext.isRoller || ext.processingMode !== PROCESSING_MODE.LASER_CYLINDER) return false
      // Only a missing perimeter blocks, and a mode without any data counts as missing.
      const { data, mode } = ext.dataSource.currentDeviceData
      return data[mode]?.perimeter == null
    },
    handler: inform(PROCESS_MESSAGE_KEYS.catch_data_empty),
  },
  elementCount: noElements,
  focalLen: {
    // A focal length of 0 passes, as only null and undefined count as empty.
    check: (ext) => ext.dataParser.source.params.focalLen == null,
    handler: inform('device.process.focal_length_is_empty'),
  },
  curveModel: {
    check: (ext) => !ext.curve?.curveData?.densityPoints?.length,
    handler: inform('device.measure.curve_process_mode_data_tip'),
  },
  emptyElement: noElements,
  overScan: {
    check(ext) {
      // Without an overscan box nobody is asked; with one, closing the dialog counts as
      // cancelling.
      if (!findOverscanBox(ext)) return false
      return ask(
        (goOn, stop) =>
          ext.appContext.dialog.warning({
            closable: false,
            haveIcon: false,
            content: ext.formatMsg('device.process.edge_collision_prompt'),
            positiveText: ext.formatMsg('device.process.edge_collision_prompt_confirm'),
            negativeText: ext.formatMsg('device.common.cancel'),
            onPositiveClick: goOn,
            onNegativeClick: stop,
            onClose: stop,
          }),
        'cancel edge collision prompt.',
      )
    },
    handler: () => undefined,
  },
  forceUpdate: {
    // As long as no firmware result has arrived, this lets the job through.
    check: (ext) => !!ext.appContext.info?.connected && !!ext.firmware?.checkResult?.forceUpdate,
    handler: (ext) =>
      ext.appContext.dialog.warning({
        title: ext.formatMsg('device.modal.tip'),
        content: ext.formatMsg('device.firmware.force_update_tips'),
        positiveText: ext.formatMsg('device.common.confirm'),
      }),
  },
} satisfies CheckTable

/*
 * Decides whether a length field or a measured group offers help with measuring, and shows that
 * help. The first function maps model, label and processing mode to a kind of help; the second
 * takes that kind and opens the matching dialog. Only the "manual" kind leads on to an action:
 * confirming it checks the machine, frees the head and opens the dialog for the distance.
 */
import { PROCESSING_MODE as MODE } from '@/common/enums'
import { translate } from '../../base'
import { formModal as modal, refuse } from '../messages'
import { linkAddress } from '../widgets/help'
import type { FormItem, PanelExt } from '../types'

export type MeasureHelp = 'manual' | 'by hand' | 'by hand with picture' | 'by hand with link'

/** Which help the title of a length or of a measured group offers, by model and processing mode. */
export function measureHelp(item: FormItem, ext?: PanelExt): MeasureHelp | undefined {
  const isField = item.widget === 'unitInput'
  // Other widgets count only as groups, which need at least one child.
  if ((!isField && !item.childs?.length) || item.hideInfoIcon) return undefined
  // The last part of the message key tells what is measured: "device.common.distance" gives
  // "distance".
  const subject = item.label?.split('.').at(-1)
  const mode = ext?.appContext?.currentMode
  const isThickness = subject === 'thickness' || subject === 'distance'
  switch (ext?.id) {
    case 'NL1':
      return subject === 'distance' && [MODE.LASER_CYLINDER, MODE.PASS_THROUGH].includes(mode) ? 'manual' : undefined
    case 'HW2':
    case 'HW3': {
      // Both kinds have help in FREE_PLANE; beyond that, a single field has it in LASER_PLANE and
      // a group in HONEYCOMB_PANEL.
      const modes = [MODE.FREE_PLANE, isField ? MODE.LASER_PLANE : MODE.HONEYCOMB_PANEL] as string[]
      return isThickness && modes.includes(mode) ? (isField ? 'by hand' : 'by hand with picture') : undefined
    }
    case 'BZ1': {
      // Here neither label nor mode counts, only whether a popover follows the label.
      const suffix = item.labelSuffix
      if (typeof suffix !== 'object' || suffix.widget !== 'popover') return undefined
      return isField ? 'by hand with link' : 'by hand'
    }
  }
}

export function showMeasureHelp(help: MeasureHelp, ext?: PanelExt): void {
  const isBz1 = ext?.id === 'BZ1'
  const text = isBz1 ? 'device.bz1.hand_measure_with_hand_tip' : 'device.hw2.hand_measure_with_hand_tips'
  const title = isBz1 && help === 'by hand' ? 'device.common.distance' : 'device.hw2.hand_measure_with_hand_title'
  if (help === 'manual') {
    modal.showTipModal({
      title: 'device.common.distance',
      content: 'device.measure_guide.manual_measurement_auto',
      hasClose: true,
      hasCancel: true,
      cancelTxt: 'mobile.common.cancel',
      confirmTxt: 'device.measure_guide.manual_measurement',
      onConfirm: () => measureByHand(ext),
    })
  } else if (help === 'by hand') {
    modal.showTipModal({
      title,
      content: text,
      hasClose: false,
      hasCancel: false,
      confirmTxt: 'ipad.dialog.got_it',
    })
  } else {
    // This branch serves both remaining kinds; the one with a picture gets no link.
    const link = help === 'by hand with link' ? linkAddress('/doc/bz1/manual-measure') : ''
    modal.showRemindDialog({
      title: translate(title),
      message: translate(text),
      allowHtml: true,
      image: ext?.pictures?.manualMeasure,
      link: link || undefined,
      linkNoWrap: !!link,
      defaultBtn: true,
      confirmButtonText: translate('ipad.dialog.got_it'),
    })
  }
}

/** Frees the head, so that the user can move it onto the material. */
async function measureByHand(ext?: PanelExt): Promise<void> {
  const { apis, appContext } = ext ?? {}
  try {
    if (!appContext?.info?.connected) return refuse('device.process.device_is_offline')
    // A missing `apis` refuses too, since its answer is then undefined. The job state is read
    // after the wait, so a job begun meanwhile still counts.
    if (!(await apis?.laserHeadIsHoming()) || appContext.info.isInProcessing)
      return refuse('device.setting.setting_error_in_processing')
    // Not awaited: the dialog opens at once, and a rejection is only logged. An error thrown by
    // the call itself reaches the outer catch, and no dialog opens.
    Promise.resolve(apis?.unLockedLeaserHead()).catch((error) => console.error('The head was not freed', error))
    appContext.showManualDistanceModal?.()
  } catch (error) {
    console.error('The manual measurement did not start', error)
  }
}

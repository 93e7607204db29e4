import { openLink, translate } from '@/kit'
import { modal } from '../../../messages/modal'
import type { AnyExt } from '../page-config'

const TOO_HOT = 40
const ALARM = 'M53 W1'

/** One model must cool down between jobs when it has a small head. Tells whether the user was warned. */
export function warnOfHotHead(ext: AnyExt, temperature?: number | null): boolean {
  const { id, config, deviceContext } = ext
  if (id !== 'BZ1' || !((temperature ?? 0) >= TOO_HOT)) return false
  const { img, faqUrl } = config.deviceExceptions?.find(({ code }) => code === ALARM) ?? {}
  const help = faqUrl ?? config.supportUrls?.faqUrl
  modal.showDeviceWarnModal({
    title: translate('device.bz1.error.m53_w1.title'),
    content: translate('device.bz1.error.m53_w1.content'),
    errorCode: ALARM,
    img,
    confirmTxt: translate('device.modal.confirm'),
    hasLeftLink: !!help,
    leftText: translate('device.error.how_resolve'),
    onLeftClick: () => help && (deviceContext.openNative?.openWebInApp(help) ?? openLink(help)),
  })
  return true
}

import { linkAddress, openLink, translate } from '../../base'
import type { DialogPicture } from '../../modal/ImageTextDialog.vue'
import { formModal as modal } from '../messages'
import type { HelpAttrs } from '../field-kinds'

interface HelpButton {
  label?: string
  /** A web address, or a page of the maker's help. */
  href?: string
  onClick?: () => void
}

/** A message key, or a record with one or two of them, a button and a drawing. */
export type HelpContent = string | { text?: string | string[]; button?: HelpButton; image?: string }

/** The pictures that explain fields, by the fields' labels. */
const PICTURES: Record<string, DialogPicture> = {
  'device.common.bitmap_scan_mode': 'scan modes',
  'device.common.dot_duration': 'dots',
}

/** Explains a field: in a dialog with a picture, or in a plain one that may lead to more. */
export function showHelp({ label, content, hasImage, unitExtra }: HelpAttrs): void {
  const { text, button, image }: Exclude<HelpContent, string> =
    typeof content === 'string' ? { text: content } : (content ?? {})
  const [main, extra] = [text].flat()
  if (hasImage) {
    modal.showImageTextDialog({
      picture: PICTURES[label ?? ''],
      title: translate(label),
      content: translate(main),
      extraContent: translate(extra),
      unitExtra,
      defaultBtn: false,
      confirmButtonText: translate('v2_1.got_it'),
    })
    return
  }
  const address = linkAddress(button?.href)
  if (image) {
    modal.showRemindDialog({
      title: translate(label),
      message: translate(main),
      image,
      link: address,
      linkText: translate(button?.label),
      confirmButtonText: translate('ipad.dialog.got_it'),
    })
    return
  }
  modal.showTipModal({
    title: label || 'ipad.dialog.tips',
    content: main,
    hasClose: false,
    hasCancel: false,
    confirmTxt: 'ipad.dialog.got_it',
    hasSupply: !!button?.label && !!(button.onClick || address),
    supplyTxt: button?.label,
    onSupply: () => (button?.onClick ? button.onClick() : openLink(address)),
  })
}

import { MISSING_FONT_ACTION } from '@/common/enums'
import { liftTapBlocks } from '../base'
import type { ModalService } from './modal-service'

export type LossFontsAction = (typeof MISSING_FONT_ACTION)[keyof typeof MISSING_FONT_ACTION]

const ANSWER_DELAY = 100
/** Over toasts: one of them says that the page is loading, which waits for this answer. */
const Z_INDEX = 111_000

/** Asks what to do about missing fonts. Older projects are only told, and give no answer. */
export function askForLossFonts(
  modal: Pick<ModalService, 'showTipModal'>,
  { useLegacy }: { useLegacy?: boolean },
): Promise<LossFontsAction> {
  liftTapBlocks()
  return new Promise((resolve) => {
    const answer = (action: LossFontsAction) => () => void setTimeout(() => resolve(action), ANSWER_DELAY)
    modal.showTipModal({
      title: 'component.modal.loss_fonts_title',
      content: useLegacy ? 'mobile.editor.loss_fonts' : 'mobile.editor.loss_fonts_description',
      confirmTxt: useLegacy ? 'component.modal.confirm_title' : 'component.modal.loss_fonts_option_replace_font',
      cancelTxt: 'component.modal.loss_fonts_option_to_paths',
      hasCancel: !useLegacy,
      popZIndex: Z_INDEX,
      onConfirm: useLegacy ? undefined : answer(MISSING_FONT_ACTION.REPLACE_FONT),
      onCancel: answer(MISSING_FONT_ACTION.TO_PATHS),
    })
  })
}

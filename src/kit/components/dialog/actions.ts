export const DialogAction = {
  ADDITIONAL: 'additional',
  CANCEL: 'cancel',
  CONFIRM: 'confirm',
  CLICK_CLOSE: 'clickClose',
} as const
export type DialogAction = (typeof DialogAction)[keyof typeof DialogAction]

/** What Escape does where a dialog has no close mark: it says "no", leaves the question without an answer, or neither. */
export type EscapeMeaning = 'cancel' | 'close' | 'nothing'

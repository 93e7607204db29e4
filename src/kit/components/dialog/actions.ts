export const DialogAction = {
  ADDITIONAL: 'additional',
  CANCEL: 'cancel',
  CONFIRM: 'confirm',
  CLICK_CLOSE: 'clickClose',
} as const
export type DialogAction = (typeof DialogAction)[keyof typeof DialogAction]

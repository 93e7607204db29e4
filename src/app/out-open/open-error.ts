import type { ToastHandle } from '@/kit'
import { getDomain } from '../cloud/domains'
import { openBrowser } from '../open-browser'
import { services } from '../services'

export const OPEN_TOAST_ID = 'global-event-toast-uniqueId'

/** Tells that a file cannot be opened, with a way to the page that explains why. */
export function showOpenError(msg = 'mobile.projects.open_lmr_file_error'): ToastHandle {
  const { projects } = getDomain().domain
  return services.modal.showToast({
    msg,
    icon: 'error',
    type: 'html',
    linkTips: projects && 'canvas.message.learn_more',
    openCb: () => void openBrowser(projects && `${projects}#/making/detail/tips/96`),
    uniqueId: OPEN_TOAST_ID,
    whiteBackground: true,
    duration: 3000,
  })
}

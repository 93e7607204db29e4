import { hasConsent } from '../consent'
import { appLogger } from '../log/app-logger'
import { services } from '../services'
import { DeApi } from '../services/de-api'
import type { GlobalEventHandler } from './global-event-handler'

interface FileHandler {
  extensions: string[]
  /** Works whatever else is going on, so nobody is asked and nothing has to wait. */
  isAlwaysReady?: boolean
  handle(path: string, extension: string): unknown
}

/** The text behind the last dot, in lower case. */
const getFileExtension = (path: string): string => path.slice(path.lastIndexOf('.') + 1).toLowerCase()

/** The data arrive as JSON, URI-encoded within base64. */
const decodeMessage = (text: string): unknown => JSON.parse(decodeURIComponent(atob(text)))

/** Receives the files and data that other applications hand over, and knows who can use them. */
export class OutOpenManager {
  private readonly fileHandleArray: FileHandler[] = [
    {
      extensions: ['ttf', 'ttc', 'otf', 'otc'],
      isAlwaysReady: true,
      // The host has put it among the fonts already.
      handle: () => services.modal.showToast({ icon: 'info', msg: 'common.msg.import_font_success', duration: 3000 }),
    },
    {
      extensions: ['ext'],
      handle: (path) => {
        // The user is asked first, and the loading toast would lie over the question.
        this.events.outOpenFileEnd()
        return services.deviceManager.openLocalExt(path)
      },
    },
    {
      extensions: ['lmr', 'jpg', 'jpeg', 'png', 'bmp', 'gif', 'webp', 'svg', 'dxf'],
      handle: (path, extension) => this.open(path, extension),
    },
  ]

  constructor(private readonly events: GlobalEventHandler) {}

  init(): void {
    services.userCenterManager.closeLoginModal()
    DeApi.openFile.setOpenDataHandle((data) => void this.receiveData(String(data)))
    DeApi.openFile.setOpenFileHandle((path) => void this.receiveFile(path))
  }

  async receiveData(text: string): Promise<void> {
    if (!hasConsent()) return
    // Handed back: the host brings it again.
    if (services.projectStore.flags.isAskingToReopen) return DeApi.openFile.setOpenDataFromOutside(text)
    try {
      await this.events.outOpenData(decodeMessage(text) as { type?: string })
    } catch (error) {
      appLogger.error('Open outside data error====>', error)
    }
  }

  async receiveFile(path: string): Promise<void> {
    if (!path || !hasConsent()) return
    const extension = getFileExtension(path)
    const handler = this.fileHandleArray.find(({ extensions }) => extensions.includes(extension))
    if (!handler) return void services.modal.showToast({ msg: 'mobile.projects.not_support_import_file' })
    const again = () => void this.receiveFile(path)
    if (!handler.isAlwaysReady && !this.events.outOpenFileStart(extension, again)) return
    try {
      await handler.handle(path, extension)
    } catch (error) {
      appLogger.error('OutOpenManager =======> error', error)
    } finally {
      this.events.outOpenFileEnd()
    }
  }

  private open(path: string, extension: string): Promise<void> | void {
    if (services.projectStore.flags.isAskingToReopen) return DeApi.openFile.setFile(path)
    return this.events.outOpenFileSuccess(path, extension)
  }
}

import { bringIn } from './files'
import type { PageHost } from './page-host'

/** The page's own objects that a host calls; each is there only once the page has started. */
interface Application {
  openApi?: Record<
    'onPause' | 'onDidActive' | 'onBackPressed' | 'didCloseWebviewInApp' | 'loadMaterial' | 'materialSite',
    ((...about: any[]) => any) | undefined
  >
  DeApi?: { openFile: OpenFile }
}

interface OpenFile {
  callOpenFileHandler(file: { filePath: string; newProject: boolean }): void
  getFile(): string
  setFile(path: string): void
}

const TRY_AGAIN_AFTER = 1000

export const application = globalThis as unknown as Application

/** Tells the page when it is hidden and shown again, as a phone does. */
export function watchActivity(settings: { isOpen: boolean }) {
  document.addEventListener('visibilitychange', () => {
    if (settings.isOpen) return
    if (document.hidden) application.openApi?.onPause?.('', '')
    else application.openApi?.onDidActive?.('', '')
  })
}

function openInPage(filePath: string) {
  const openFile = application.DeApi?.openFile
  if (!openFile) return
  openFile.callOpenFileHandler({ filePath, newProject: true })
  // While a question is open the page hands the file back, to get it once more.
  setTimeout(() => {
    if (openFile.getFile() !== filePath) return
    openFile.setFile('')
    openInPage(filePath)
  }, TRY_AGAIN_AFTER)
}

/** Opens what was named when the host was started. */
export async function openWaitingFiles(host: PageHost) {
  for (const path of await host.call('open_file', 'takeWaiting')) openInPage(path)
}

/** Opens a file that is dropped on the window, unless the page has a use of its own for it. */
export function watchDrops(host: PageHost) {
  // A picture of the page that is dragged by a slipping mouse would be dropped as a file, too.
  addEventListener('dragstart', (event) => event.target instanceof HTMLImageElement && event.preventDefault())
  addEventListener('dragover', (event) => event.preventDefault())
  addEventListener('drop', async (event) => {
    const file = event.dataTransfer?.files[0]
    if (!file || event.defaultPrevented) return
    event.preventDefault()
    openInPage(await host.call('open_file', 'bringIn', await bringIn(file)))
  })
}

import { sensorsTrack } from '@/app/analytics/sensors-track'
import { openFileDialog } from '@/app/files/dialogs'
import { appLogger } from '@/app/log/app-logger'
import { services } from '@/app/services'
import { mayUseCamera } from '@/app/services/may-use-camera'

export const IMPORT_KIND = { camera: 0, album: 1, file: 2, project: 3, any: 4 } as const
export type ImportKind = (typeof IMPORT_KIND)[keyof typeof IMPORT_KIND]

const NAMES: Record<ImportKind, string> = { 0: 'camera', 1: 'image', 2: 'file', 3: '', 4: 'lmrFile' }
/** Phones that store photos in a form of their own hand them over as JPEG, unless that form is asked for. */
const PICTURES = ['png', 'jpg', 'jpeg', 'bmp', 'gif', 'webp', 'svg', 'tif', 'tiff']
const DRAWINGS = ['svg', 'dxf']
const EXTENSIONS: Record<ImportKind, string[]> = {
  0: [],
  1: PICTURES,
  2: [...PICTURES, ...DRAWINGS],
  3: ['lmr'],
  4: [...PICTURES, ...DRAWINGS, 'lmr'],
}

/** Lets the user take or choose a file. Answers its path; nothing when there is none that can be used. */
export async function importFile(kind: ImportKind): Promise<string | undefined> {
  if (NAMES[kind]) sensorsTrack('addProjectClick', { elementId: NAMES[kind] })
  try {
    if (kind === IMPORT_KIND.camera && !(await mayUseCamera())) return undefined
    const path = (await openFileDialog(EXTENSIONS[kind], kind)) as string | undefined
    if (!path) return undefined
    const extension = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
    if (kind === IMPORT_KIND.camera || EXTENSIONS[kind].includes(extension)) return path
    services.modal.showToast({ msg: 'mobile.projects.not_support_import_file' })
  } catch (error) {
    appLogger.warn('no file was chosen', error)
  }
  return undefined
}

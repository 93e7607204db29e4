import { copyFile, mkdir, readFile } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { create } from 'fontkit'
import type { HostService, HostContext } from '../bridge/service'
import { uniqueStamp } from '../files/unique-name'

const FONT = /\.(ttf|ttc|otf|otc)$/i

/** Files that reach the application from outside: named when the host was started, or dropped on the page. */
export function createOpenFileService(context: HostContext, named: string[]): HostService {
  const { folders, pagePath, resolvePath } = context
  const waiting = [...named]

  /** The page reads only the data folder, and says of a font that it is installed: here it becomes so. */
  async function bringIn(path: string) {
    const isFont = FONT.test(extname(path))
    const isDamaged = isFont && !(await isReadableFont(path))
    const folder = isFont && !isDamaged ? join(folders.root, 'fonts') : join(folders.temp, 'opened', uniqueStamp())
    await mkdir(folder, { recursive: true })
    // Under a name that the page takes for no font, it says that it cannot use the file.
    const copy = join(folder, isDamaged ? 'damaged-font' : basename(path))
    await copyFile(path, copy)
    return pagePath(copy)
  }

  return {
    name: 'open_file',
    methods: {
      /** What was named at the start goes to the first page that is ready. */
      takeWaiting: () => Promise.all(waiting.splice(0).map(bringIn)),
      bringIn: (path: string) => bringIn(resolvePath(path)),
    },
  }
}

async function isReadableFont(path: string) {
  try {
    const file = create(await readFile(path))
    return ('fonts' in file ? file.fonts : [file]).some((font) => font.familyName && font.numGlyphs > 0)
  } catch {
    return false
  }
}

import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import type { CreateService } from '../bridge/service'

const FONT_FILE = /\.(ttf|otf|ttc|otc|woff2?)$/i

/** Font files of the system and those that the user has added. */
export const createFontService: CreateService = ({ folders, pagePath }) => ({
  name: 'qfont',
  methods: {
    async getFontPaths() {
      const found = await Promise.all([...folders.fonts, join(folders.root, 'fonts')].map(fontsIn))
      return found.flat().map(pagePath)
    },
  },
})

async function fontsIn(folder: string): Promise<string[]> {
  const files = await readdir(folder, { recursive: true }).catch((): string[] => [])
  return files
    .filter((file) => FONT_FILE.test(file))
    .sort()
    .map((file) => join(folder, file))
}

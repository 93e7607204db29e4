import { appendFileSync, mkdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { CreateService } from '../bridge/service'
import { withoutSecrets } from '../log'

const LARGEST = 2 * 1024 ** 2

/** The application's log: one file, and the one before it. */
export const createLogService: CreateService = ({ folders, pagePath }) => {
  const folder = join(folders.root, 'logs')
  const file = join(folder, 'lathmere.log')
  const older = join(folder, 'lathmere.1.log')
  const sizeOf = (path: string) => statSync(path, { throwIfNoEntry: false })?.size ?? 0

  return {
    name: 'qlog',
    methods: {
      size: () => sizeOf(file) + sizeOf(older),
      path: () => pagePath(folder),
      emitLog(tag: string, level: string, parts: unknown[]) {
        mkdirSync(folder, { recursive: true })
        if (sizeOf(file) > LARGEST) renameSync(file, older)
        const text = parts.map((part) => (typeof part === 'string' ? part : JSON.stringify(part))).join(' ')
        appendFileSync(file, `${new Date().toISOString()} ${level} ${tag} ${withoutSecrets(text)}\n`)
        return true
      },
      clear() {
        for (const path of [file, older]) rmSync(path, { force: true })
        return true
      },
      openLog: () => true,
      // The page chooses what it sends; the file takes all of it.
      switchLevel: () => true,
    },
  }
}

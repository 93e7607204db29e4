import { closeSync, createReadStream, existsSync, mkdirSync, openSync, renameSync, rmSync, writeSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { Readable } from 'node:stream'
import type { HostContext, HostMethod } from '../../bridge/service'
import { renameOver, replaceFile } from '../../files/replace-file'
import { uniqueStamp } from '../../files/unique-name'

/** A program that has grown by nothing for so long was given up. */
const FORGOTTEN_AFTER = 30_000

interface GrowingFile {
  descriptor: number
  forget: NodeJS.Timeout
}

/** Small files whose content comes with the request. */
export function contentMethods({ folders, pagePath, resolvePath }: HostContext): Record<string, HostMethod> {
  const growing = new Map<string, GrowingFile>()

  function end(part: string) {
    const file = growing.get(part)
    if (!file) return
    clearTimeout(file.forget)
    closeSync(file.descriptor)
    growing.delete(part)
  }

  function begin(part: string): GrowingFile {
    mkdirSync(dirname(part), { recursive: true })
    const forget = setTimeout(() => {
      end(part)
      rmSync(part, { force: true })
    }, FORGOTTEN_AFTER)
    return { descriptor: openSync(part, 'w'), forget: forget.unref() }
  }

  const writeText = async (text: string, path: string) => {
    await replaceFile(resolvePath(path, 'write'), text)
    return true
  }

  const writePicture = async (path: string, dataUrl: string) => {
    const [, content] = /^data:[^,]*;base64,(.*)$/s.exec(dataUrl) ?? []
    if (content === undefined) throw new Error('This is no picture')
    await replaceFile(resolvePath(path, 'write'), Buffer.from(content, 'base64'))
    return true
  }

  const imagePath = (name: string) => resolvePath(`${folders.root}/images/${name}`, 'write')

  return {
    /** The file takes its name only with its last text, so a run that was given up leaves the old one. */
    async writeGCode(name: string, text: string, isLast: boolean) {
      const path = resolvePath(name, 'write')
      const part = path + '.part'
      const file = growing.get(part) ?? begin(part)
      growing.set(part, file)
      file.forget.refresh()
      writeSync(file.descriptor, text)
      if (isLast) {
        end(part)
        await renameOver(part, path)
      }
      return true
    },
    /** Joins a program, given as text or by the path of its file, with its head and tail; answers the new file. */
    async writeWithHeadTail(head: string, program: string, tail: string) {
      const isPath = program.length < 4096 && !program.includes('\n') && existsSync(resolvePath(program))
      const joined = join(folders.temp, `${uniqueStamp()}.gc`)
      await replaceFile(
        joined,
        Readable.from(
          (async function* () {
            yield head ?? ''
            if (isPath) yield* createReadStream(resolvePath(program))
            else yield program
            yield tail ?? ''
          })(),
          { objectMode: false },
        ),
      )
      return pagePath(joined)
    },
    writeProcessParam: writeText,
    writeDeviceData: writeText,
    /** Nothing when there is no such file. A damaged one is set aside, never written over. */
    async readDeviceData(name: string) {
      const path = resolvePath(name, 'write')
      if (!existsSync(path)) return null
      const text = await readFile(path, 'utf8')
      try {
        return text ? JSON.parse(text) : null
      } catch {
        renameSync(path, path.replace(/(\.json)?$/, '.bad$1'))
        return null
      }
    },
    saveImageWithFullPath: writePicture,
    async saveImage(name: string, dataUrl: string) {
      const path = imagePath(name)
      await writePicture(path, dataUrl)
      return pagePath(path)
    },
    getImageFullPath: (name: string) => pagePath(imagePath(name)),
  }
}

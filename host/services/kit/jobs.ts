import { createHash, randomUUID } from 'node:crypto'
import { existsSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { KitAnswer, KitMethods } from '@/common/kit-calls'
import { planned, type Kit } from './kit'
import { plainName } from './paths'

/** Prepared jobs in; programs, times and toolpaths out. */
export function jobMethods({ threads, paths, temp }: Kit) {
  /** Programs in the making, by the place where each will go, with the ending that its files have until it is done. */
  const unfinished = new Map<string, string>()

  /** Files change hands in one step: no half program, and none of an older request, is ever found there. */
  async function makeProgram(
    output: string,
    preview: string,
    make: (outputFile: string, previewFile: string) => Promise<unknown>,
  ): Promise<void> {
    const ending = `.${randomUUID()}.part`
    const files = preview ? [output, preview] : [output]
    unfinished.set(output, ending)
    try {
      await make(output + ending, preview && preview + ending)
      if (unfinished.get(output) !== ending) throw new Error('cancelled')
      for (const file of files) if (existsSync(file + ending)) renameSync(file + ending, file)
    } finally {
      for (const file of files) rmSync(file + ending, { force: true })
      if (unfinished.get(output) === ending) unfinished.delete(output)
    }
  }

  async function endProgram(output: string): Promise<void> {
    const part = output + unfinished.get(output)
    if (unfinished.delete(output)) await threads.cancel('generateGcode', ({ outputFile }) => outputFile === part)
  }

  /** "NO" tells the user that the pieces cannot be held. */
  async function checkTabs(folder: string, name: string): Promise<KitAnswer<{ Result: 'OK' | 'NO' }>> {
    const fits = await threads.run('checkTabs', paths.read(folder), plainName(name))
    return { code: 0, Result: fits ? 'OK' : 'NO' }
  }

  return {
    async genGCode(inputDir, outputFile, routine, manifestName, toolType, previewPath) {
      const output = paths.write(outputFile)
      const preview = previewPath ? paths.write(previewPath) : ''
      void endProgram(output)
      // A program of the job before must not stand in for this one, whatever happens next.
      for (const file of [output, preview]) if (file) rmSync(file, { force: true })
      return planned(async () => {
        const job = { inputDir: paths.read(inputDir), manifestName: plainName(manifestName), routine, toolType }
        await makeProgram(output, preview, (outputFile, previewFile) =>
          threads.run('generateGcode', { ...job, outputFile, previewFile }),
        )
        return { gcode: paths.page(output) }
      })
    },
    async genGCodeCancel(outputFile) {
      const outputs = outputFile ? [paths.write(outputFile)] : [...unfinished.keys()]
      await Promise.all(outputs.map(endProgram))
    },

    estimatedTime: (path) => planned(async () => ({ time: await threads.run('estimateTime', paths.read(path)) })),

    async genGcodeToPoints(path) {
      const program = paths.read(path)
      const name = createHash('md5').update(program).digest('hex')
      const prefix = join(temp, 'toolpath', name, 'points-')
      const fileCount = await threads.run('writePointFiles', program, prefix)
      return { pointPathPre: paths.page(prefix), fileCount }
    },

    checkBreakPointCreate: checkTabs,
    CheckUnbreakSync: ({ inputDir, JsonName }) => checkTabs(inputDir, JsonName),

    svgJsonToPng: (list, folder) => planned(() => threads.run('svgListToPng', paths.read(list), paths.write(folder))),
  } satisfies Partial<KitMethods>
}

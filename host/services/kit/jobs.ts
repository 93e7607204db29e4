/*
 * Runs the jobs that make programs, print data, layers and toolpaths. The three that can be
 * stopped follow one course: end whatever is unfinished at the same place, then let
 * `unfinished.make` run the job under a name with an ending of its own. That ending ties `make`
 * and `stop` together, since it tells which run to cancel. Jobs share the one `unfinished`, so a
 * place identifies a job whatever its kind.
 */
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { basename, dirname, extname, join } from 'node:path'
import type { KitAnswer, KitMethods } from '@/common/kit-calls'
import { renameOver } from '../../files/replace-file'
import { planned, type Kit } from './kit'
import { plainName } from './paths'

/** Prepared jobs in; programs, times and toolpaths out. */
export function jobMethods({ processes, paths, temp, unfinished }: Kit) {
  /** "NO" tells the user that the pieces cannot be held. */
  async function checkTabs(folder: string, name: string): Promise<KitAnswer<{ Result: 'OK' | 'NO' }>> {
    // `plainName` refuses a name with a slash, which keeps the manifest inside the folder.
    const fits = await processes.run('checkTabs', paths.read(folder), plainName(name))
    return { code: 0, Result: fits ? 'OK' : 'NO' }
  }

  return {
    async genGCode(inputDir, outputFile, routine, manifestName, toolType, previewPath) {
      const output = paths.write(outputFile)
      const preview = previewPath ? paths.write(previewPath) : ''
      // Not awaited, so the old files below are deleted before this method first yields. Both
      // steps come before the input is checked: a refused manifest name also leaves no earlier
      // program behind.
      void unfinished.end(output)
      // A program of the job before must not stand in for this one, whatever happens next.
      for (const file of [output, preview]) if (file) rmSync(file, { force: true })
      return planned(async () => {
        const job = { inputDir: paths.read(inputDir), manifestName: plainName(manifestName), routine, toolType }
        await unfinished.make({
          places: preview ? [output, preview] : [output],
          // An empty preview must stay empty; with the ending added it would look like a file to
          // write.
          make: (ending) =>
            processes.run('generateGcode', {
              ...job,
              outputFile: output + ending,
              previewFile: preview && preview + ending,
            }),
          // Compares the whole name with its ending, so other programs in the making carry on.
          stop: (ending) => processes.cancel('generateGcode', ({ outputFile }) => outputFile === output + ending),
        })
        return { gcode: paths.page(output) }
      })
    },
    // Takes the place of any unfinished job, such as "task/layers/slow" for layers, and ends all
    // of them when none is given.
    async genGCodeCancel(outputFile?) {
      await (outputFile ? unfinished.end(paths.write(outputFile)) : unfinished.endAll())
    },
    async inkJetMdb(inputDir, outputDir, manifestName) {
      const folder = paths.write(outputDir)
      void unfinished.end(folder)
      // Removes numbered print data such as "0.mbd" and leaves other files in the folder alone. A
      // folder that does not exist yet counts as empty, as listing it would throw.
      for (const name of existsSync(folder) ? readdirSync(folder) : [])
        if (/^\d+\.mbd$/.test(name)) rmSync(join(folder, name))
      // "/slow" becomes "slow", while "/a/b" becomes "a/b" and is refused.
      return planned(async () => {
        // This name comes as the end of a path.
        const job = { inputDir: paths.read(inputDir), manifestName: plainName(manifestName.replace(/^\//, '')) }
        await unfinished.make({
          places: [folder],
          make: (ending) => processes.run('writePrintData', { ...job, outputDir: paths.write(folder + ending) }),
          // Finds the run only if `paths.write` gives back an already resolved path unchanged.
          stop: (ending) => processes.cancel('writePrintData', ({ outputDir }) => outputDir === folder + ending),
          settle: moveFiles,
        })
      })
    },
    sliceImage: (count, picture, folder, id) =>
      planned(async () => {
        // Without an id the picture names the job: "task/depths.png" gives "depths". An id of 0 is
        // kept as "0".
        const name = plainName(String(id ?? basename(picture, extname(picture))))
        // This path serves as the job's key and as the stem of its working folder. The layers
        // themselves end up one level higher, in `folder`, beside those of other ids.
        const layers = paths.write(join(folder, name))
        void unfinished.end(layers)
        const request = { picture: paths.read(picture), id: name, count }
        await unfinished.make({
          places: [layers],
          make: (ending) => processes.run('slicePicture', { ...request, folder: layers + ending }),
          stop: (ending) => processes.cancel('slicePicture', ({ folder }) => folder === layers + ending),
          settle: (part, _, isWanted) => moveFiles(part, dirname(layers), isWanted),
        })
      }),

    estimatedTime: (path) => planned(async () => ({ time: await processes.run('estimateTime', paths.read(path)) })),

    async genGcodeToPoints(path) {
      const program = paths.read(path)
      // The hash is of the path, not of the content, so the same program path leads to the same
      // prefix each time.
      const name = createHash('md5').update(program).digest('hex')
      const prefix = join(temp, 'toolpath', name, 'points-')
      const fileCount = await processes.run('writePointFiles', program, prefix)
      return { pointPathPre: paths.page(prefix), fileCount }
    },

    checkBreakPointCreate: checkTabs,
    CheckUnbreakSync: ({ inputDir, JsonName }) => checkTabs(inputDir, JsonName),

    svgJsonToPng: (list, folder) => planned(() => processes.run('svgListToPng', paths.read(list), paths.write(folder))),
  } satisfies Partial<KitMethods>
}

async function moveFiles(from: string, to: string, isWanted: () => boolean): Promise<void> {
  mkdirSync(to, { recursive: true })
  // `from` must exist, so a job has to create its folder even if it has nothing to put there.
  // `isWanted` goes along with each file, not just with the first. The emptied folder is not
  // removed here.
  for (const name of readdirSync(from)) await renameOver(join(from, name), join(to, name), isWanted)
}

import { renameSync, rmSync } from 'node:fs'
import { Axes } from './axes'
import { readLines } from './contours'
import { GcodeWriter } from './gcode-writer'
import { planSteps } from './job-order'
import { isPicture, readManifest, type Manifest } from './manifest'
import { RasterMotion } from './raster-motion'
import { VectorMotion } from './vector-motion'

export interface GcodeRequest {
  /** Absolute folder of the manifest and the element files. */
  inputDir: string
  /** Absolute path of the program. */
  outputFile: string
  manifestName: string
}

/** Turns a prepared job into a program. Nothing is left at the output path when it fails. */
export async function generateGcode({ inputDir, outputFile, manifestName }: GcodeRequest): Promise<string> {
  // The program of the job before must not be sent in place of this one.
  rmSync(outputFile, { force: true })
  const manifest = readManifest(inputDir, manifestName)
  const unfinished = `${outputFile}.part`
  const axes = new Axes(manifest.params.transform)
  const writer = new GcodeWriter(unfinished, axes.letters, manifest.params.enableRelative)
  try {
    await writeProgram(writer, manifest, inputDir, axes).finally(() => writer.close())
    renameSync(unfinished, outputFile)
    return outputFile
  } catch (error) {
    rmSync(unfinished, { force: true })
    throw error
  }
}

async function writeProgram(writer: GcodeWriter, manifest: Manifest, folder: string, axes: Axes): Promise<void> {
  const { head, tail, params, elements } = manifest
  writer.text(head)
  // The preview reads this back to lay the toolpath on the design.
  if (params.transform) writer.text(`# transform=${JSON.stringify(params.transform)}\n`)
  const place = () => axes.toCanvas(writer.position)
  for (const { elements: together, contours } of planSteps(elements, params, folder, place)) {
    const [first] = together
    const motion = isPicture(first)
      ? await RasterMotion.load(together, folder, axes)
      : new VectorMotion(first, contours ?? readLines(first, folder), axes, place())
    writer.text(first.head ?? '')
    writer.beginBlock()
    for (let pass = 0; pass < Math.max(1, Math.round(first.repeat ?? 1)); pass++) motion.write(writer, pass)
    writer.text(first.tail ?? '')
  }
  writer.text(tail)
}

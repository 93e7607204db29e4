import { rmSync } from 'node:fs'
import { Axes } from './axes'
import { GcodeWriter } from './gcode-writer'
import { lastPlace } from './head-text'
import { ink } from './ink/ink'
import { laser } from './laser'
import { JobError, readManifest, type JobParams } from './manifest'
import type { MotionSink } from './motion-sink'
import type { Planner } from './planner'
import { roundLaser, surfaceLaser } from './surface/curved-work'
import { tools } from './tools/tool-path'

/** Planners of the programs, by the names that callers know. */
const PLANNERS: Record<string, Planner> = {
  genGCodeSync: laser,
  NL2GenGCodeSync: tools,
  genCurveGcodeSync: surfaceLaser,
  genSliceGCodeSync: surfaceLaser,
  genCylCurveGcodeSync: roundLaser,
  inkJetGCodeSync: ink,
}

interface GcodeRequest {
  /** Absolute folder of the manifest and the element files. */
  inputDir: string
  /** Absolute path of the program. */
  outputFile: string
  manifestName: string
  routine?: string
  toolType?: number
  /** Absolute path of the program for the preview. */
  previewFile?: string
}

/** Turns a prepared job into a program. Nothing is left at the output path when it fails. */
export async function generateGcode(request: GcodeRequest): Promise<string> {
  const { outputFile } = request
  // The program of the job before must not be sent in place of this one.
  rmSync(outputFile, { force: true })
  try {
    await writeProgram(request)
    return outputFile
  } catch (error) {
    rmSync(outputFile, { force: true })
    throw error
  }
}

async function writeProgram({
  inputDir: folder,
  outputFile,
  manifestName,
  routine = 'genGCodeSync',
  toolType = 1,
  previewFile = '',
}: GcodeRequest): Promise<void> {
  const planner = Object.hasOwn(PLANNERS, routine) ? PLANNERS[routine] : undefined
  if (!planner) throw new JobError('not supported')
  const manifest = readManifest(folder, manifestName, planner.tool)
  manifest.params = planner.settle?.(manifest.params) ?? manifest.params
  const { head, tail, params } = manifest
  const axes = new Axes(params.transform)
  const writer = new GcodeWriter(outputFile, axes.letters, params.enableRelative, params.openLaserStr)
  try {
    const job = { manifest, folder, axes, writer, toolType, previewFile }
    const sink: MotionSink = planner.bend?.(job) ?? writer
    const transform = sink.transform ?? params.transform
    writer.text(head)
    // The preview reads this back to lay the toolpath on the design.
    if (transform) writer.text(`# transform=${JSON.stringify(transform)}\n`)
    writer.text(restingAxes(head, params, axes))
    for await (const { element, write } of planner.plan({ ...job, sink })) {
      writer.text(element.head ?? '')
      writer.beginBlock()
      const { z } = element as { z?: unknown }
      if (planner.tool === 'laser' && !planner.bend && typeof z === 'number') {
        const height = Math.round(z * 1000)
        if (params.sinksOverWork) writer.approach(height)
        else writer.set({ Z: height })
      }
      for (let pass = 0; pass < Math.max(1, Math.round(element.repeat ?? 1)); pass++) write(pass)
      writer.text(element.tail ?? '')
    }
    writer.text(tail)
  } finally {
    writer.close()
  }
}

/** An axis that the design does not move waits where the job starts, unless the job's head has put it elsewhere. */
function restingAxes(head: string, { start }: JobParams, axes: Axes): string {
  const places = (['X', 'Y'] as const)
    .filter((letter) => !axes.letters.includes(letter) && !lastPlace(head, letter))
    .map((letter) => [letter, start?.[letter === 'X' ? 'x' : 'y']] as const)
    .filter(([, place]) => place !== undefined)
  return places.map(([letter, place]) => `G0 ${letter}${place}\n`).join('')
}

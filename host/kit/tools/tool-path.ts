import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { orderContours } from '../contour-order'
import { readLines, type Contour } from '../contours'
import { orderCuts, type CutPart } from '../cut-order'
import { GcodeWriter } from '../gcode-writer'
import { ranksOf } from '../job-order'
import { JobError, type JobParams, type ToolElement } from '../manifest'
import type { Job, Planner } from '../planner'
import { hatchAreas } from './hatch'
import { ToolMotion } from './knife'

/** Coarser pieces of a curve would look like corners to a knife. */
const CHORD_ERROR = 0.001
const PREVIEW_POWER = 1000
const HATCHED = 3
const KNIVES = [1, 2, 5]

/** Cuts, draws and presses lines. */
export const tools: Planner<ToolElement> = {
  tool: 'tool',
  settle: addBladeOffset,
  *plan(job) {
    const { axes, writer, toolType, manifest } = job
    const isKnife = KNIVES.includes(toolType)
    const { isKnifeCut, sinksOverWork } = manifest.params
    const motion = new ToolMotion(writer, axes, isKnifeCut ? 'V' : 'Z', toolType, sinksOverWork)
    const preview = job.previewFile ? new Preview(job) : undefined
    try {
      for (const { element, contours } of partsOf(job, isKnife)) {
        const lines = orderContours(contours, isKnife, axes.toCanvas(writer.position))
        preview?.draw(element, lines)
        // The tool repeats each line by itself.
        yield { element: { ...element, repeat: 1 }, write: () => motion.draw(element, lines) }
      }
    } finally {
      preview?.close()
    }
  },
}

/** The rows of a blade beside the laser's head know its offset along the first axis only. */
function addBladeOffset(params: JobParams): JobParams {
  const { isKnifeCut, offset, transform } = params
  if (!isKnifeCut || !offset || transform?.length !== 2) return params
  return { ...params, transform: [transform[0], { ...transform[1], offset: -offset.y }] }
}

/** Pieces that are cut free move, so knives do what lies in them first; others keep the order of the job. */
function* partsOf({ manifest, folder }: Job<ToolElement>, isKnife: boolean): Generator<CutPart<ToolElement>> {
  for (const rank of ranksOf(manifest.elements))
    if (isKnife) yield* orderCuts(rank, folder, CHORD_ERROR)
    else for (const element of rank) yield { element, contours: linesOf(element, folder) }
}

function linesOf(element: ToolElement, folder: string): Contour[] {
  if (element.fillMode !== HATCHED) return readLines(element, folder, CHORD_ERROR)
  const lines = hatchAreas(readFileSync(join(folder, element.filename), 'utf8'), element)
  if (!lines.length) throw new JobError(`element ${element.id} has no line to draw`)
  return lines
}

/** Shows the lines as they were drawn: the tool's own way lies beside them. */
class Preview {
  private readonly writer: GcodeWriter

  constructor(private readonly job: Job<ToolElement>) {
    const { manifest, axes, previewFile } = job
    this.writer = new GcodeWriter(previewFile, axes.letters)
    this.writer.text(manifest.head)
    if (manifest.params.transform) this.writer.text(`# transform=${JSON.stringify(manifest.params.transform)}\n`)
  }

  draw({ head, speed }: ToolElement, lines: readonly Contour[]): void {
    const { writer, job } = this
    // Colour and width stand in notes of the head; its commands are for the tool.
    writer.text((head ?? '').match(/^#.*\n?/gm)?.join('') ?? '')
    writer.beginBlock()
    for (const { points } of lines) {
      writer.travel(job.axes.x(points[0]), job.axes.y(points[1]))
      for (let i = 2; i < points.length; i += 2)
        writer.burn(job.axes.x(points[i]), job.axes.y(points[i + 1]), PREVIEW_POWER, speed)
    }
    writer.laserOff()
  }

  close(): void {
    this.writer.close()
  }
}

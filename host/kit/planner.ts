import type { Axes } from './axes'
import type { GcodeWriter } from './gcode-writer'
import type { JobElement, JobParams, Manifest, Tool } from './manifest'
import type { MotionSink } from './motion-sink'

/** Job as a planner gets it. */
export interface Job<Element extends JobElement = JobElement> {
  manifest: Manifest<Element>
  /** Absolute folder of the element files. */
  folder: string
  axes: Axes
  /** The program, for texts and for axes that only some tools have. */
  writer: GcodeWriter
  /** Receiver of plain motion: the program itself, or what fits the motion to a surface first. */
  sink: MotionSink
  /** 1 rotary knife, 2 drag knife, 3 pen, 4 press, 5 disc. */
  toolType: number
  /** Absolute path of the second program, which only shows what is drawn; none is wanted where it is empty. */
  previewFile: string
}

/** A stretch of the program between an element's head and its tail. */
interface Block {
  element: JobElement
  /** Writes one of the element's passes, counted from 0. */
  write(pass: number): void
}

/** Makes the blocks of one kind of program. Heads, tails, passes and files are the generator's. */
export interface Planner<Element extends JobElement = JobElement> {
  tool: Tool
  /** Completes what the job says of its axes, before anything is placed by it. */
  settle?(params: JobParams): JobParams
  /** Each block is asked for when the last one is written, so that it can begin near the head's place. */
  plan(job: Job<Element>): Iterable<Block> | AsyncIterable<Block>
  /** Fits plain motion to what lies on the bed. */
  bend?(job: Omit<Job<Element>, 'sink'>): MotionSink
}

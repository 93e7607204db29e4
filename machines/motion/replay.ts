import type { Family } from './family'
import { Interpreter, type Area, type JobFiles, type MotionLimits } from './interpreter'
import { Marks } from './marks'
import { RunMarker } from './run-marker'

export interface ReplayOptions {
  family: Family
  area: Area
  limits?: MotionLimits
  /** Height of the material under a place on the bed, in millimetres. */
  material?: (x: number, y: number) => number
  /** Files that come with the program. */
  files?: JobFiles
  /** Marks that are on the bed already. */
  marks?: Marks
}

interface Replay {
  marks: Marks
  /** Mistakes about which the machine would complain. */
  faults: string[]
  /** The time by the machine's own clock. */
  seconds: number
  /** The box in which the head worked, ways at travelling speed left out; millimetres. */
  reach: { left: number; top: number; right: number; bottom: number }
}

const PIECE = 1 << 20
const LIMITS: MotionLimits = { vectorAcceleration: 1000, rasterAcceleration: 3000, stopAngle: 90 }

/** Runs a whole program at once: what it leaves on the bed, and how long a machine would take for it. */
export function replayProgram(program: string, options: ReplayOptions): Replay {
  const { family, area, limits = LIMITS, material, files, marks = new Marks() } = options
  const { x = 0, y = 0 } = family.origin ?? {}
  const machine = new Interpreter(x * 1000, y * 1000, area, limits, family)
  machine.material = material
  machine.files = files
  const faults: string[] = []
  const reach = { left: Infinity, top: Infinity, right: -Infinity, bottom: -Infinity }
  let seconds = 0
  // A photo's program would fill the memory with its motion.
  for (let start = 0; start < program.length; start += PIECE) {
    machine.push(program.slice(start, start + PIECE))
    if (start + PIECE >= program.length) machine.finish()
    for (const motion of machine.motions.splice(0)) {
      if ('fault' in motion && motion.fault) faults.push(motion.fault.text)
      if ('duration' in motion) seconds += motion.duration
      if (motion.kind === 'wait') motion.mark?.(marks, 0, 1)
      if (motion.kind !== 'run') continue
      new RunMarker(motion, marks).goTo(motion.length)
      if (motion.rapid) continue
      for (const way of [0, motion.length]) {
        const x = (motion.x + motion.directionX * way) / 1000
        const y = (motion.y + motion.directionY * way) / 1000
        reach.left = Math.min(reach.left, x)
        reach.right = Math.max(reach.right, x)
        reach.top = Math.min(reach.top, y)
        reach.bottom = Math.max(reach.bottom, y)
      }
    }
  }
  return { marks, faults, seconds, reach }
}

import type { Interpreter } from './interpreter'

/** The lines that a program draws at working speed, in millimetres of the bed: [x0, y0, x1, y1, ...]. */
export function wayOf(program: string, interpreter: Interpreter): number[][] {
  const lines: number[][] = []
  interpreter.push(program)
  interpreter.finish()
  let endX = NaN
  let endY = NaN
  for (const motion of interpreter.motions) {
    if (motion.kind !== 'run' || motion.rapid) continue
    const { x, y, directionX, directionY, length } = motion
    if (x !== endX || y !== endY) lines.push([x / 1000, y / 1000])
    endX = Math.round(x + directionX * length)
    endY = Math.round(y + directionY * length)
    lines.at(-1)!.push(endX / 1000, endY / 1000)
  }
  return lines
}

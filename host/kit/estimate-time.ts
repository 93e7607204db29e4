import { commentRecord, isVectorBlock, readProgram, type BlockConfig, type ProgramListener } from './program-reader'

interface TimeConfig {
  /** Accelerations in mm/s². */
  vectorAccel?: number
  bitmapAccel?: number
  /** Degrees from which a turn is taken from a stop. */
  thresholdAngle?: number
}

/** Seconds that a machine needs for a program. */
export function estimateTime(path: string): number {
  const clock = new MotionClock()
  readProgram(path, clock)
  return clock.finish()
}

/** Adds up straight runs, each sped up and slowed down as the turns at its ends allow. */
class MotionClock implements ProgramListener {
  private seconds = 0
  private acceleration = 1000
  private config: Required<TimeConfig> = { vectorAccel: 1000, bitmapAccel: 3000, thresholdAngle: 90 }
  private x = 0
  private y = 0
  // The run in progress: moves in one direction and at one speed are one run.
  private length = 0
  private speed = 0
  private directionX = 0
  private directionY = 0
  private entry = 0
  /** The job's first line lies where the head is, wherever that may be. */
  private startsHere = false

  comment(text: string): void {
    if (commentRecord(text, 'startsAtHead')) this.startsHere = true
    const config = commentRecord<TimeConfig>(text, 'timeConfig')
    if (config) this.config = { ...this.config, ...config }
    const block = commentRecord<BlockConfig>(text, 'blockConfig')
    if (!config && !block) return
    this.endRun(0)
    this.acceleration = !block || isVectorBlock(block) ? this.config.vectorAccel : this.config.bitmapAccel
  }

  move(rapid: boolean, x: number, y: number, _power: number, feed: number): void {
    if (this.startsHere) {
      this.startsHere = rapid
      if (rapid) {
        this.x = x
        this.y = y
        return
      }
    }
    const dx = x - this.x
    const dy = y - this.y
    const length = dy ? Math.sqrt(dx * dx + dy * dy) : Math.abs(dx)
    if (!length) return
    this.x = x
    this.y = y
    const directionX = dx / length
    const directionY = dy / length
    const speed = feed / 60
    const cosine = directionX * this.directionX + directionY * this.directionY
    if (speed !== this.speed || cosine < 1 - 1e-9) {
      const angle = (Math.acos(Math.min(Math.max(cosine, -1), 1)) * 180) / Math.PI
      const corner = this.length ? Math.min(speed, this.speed) * Math.max(0, 1 - angle / this.config.thresholdAngle) : 0
      this.endRun(corner)
      this.speed = speed
      this.directionX = directionX
      this.directionY = directionY
    }
    this.length += length
  }

  wait(duration: number): void {
    this.endRun(0)
    this.seconds += duration
  }

  finish(): number {
    this.endRun(0)
    return this.seconds
  }

  private endRun(wanted: number): void {
    const { length, speed, entry, acceleration } = this
    // A short run does not get up to speed.
    const exit = Math.min(wanted, Math.sqrt(entry ** 2 + 2 * acceleration * length))
    if (length) {
      const peak = Math.min(speed, Math.sqrt(acceleration * length + (entry ** 2 + exit ** 2) / 2))
      if (peak < Math.max(entry, exit)) this.seconds += (2 * length) / (entry + exit)
      else {
        const ramps = (2 * peak ** 2 - entry ** 2 - exit ** 2) / (2 * acceleration)
        this.seconds += (2 * peak - entry - exit) / acceleration + (length - ramps) / peak
      }
    }
    this.entry = exit
    this.length = 0
  }
}

/** Positions and lengths are whole micrometres, so that sums of offsets never drift off a cell. */

/** A straight stretch without a turn; the power may change along the way. */
export interface Run {
  kind: 'run'
  x: number
  y: number
  directionX: number
  directionY: number
  length: number
  /** Millimetres a second. */
  speed: number
  rapid: boolean
  /** Distance from the start at which each piece ends, and the power that it burns with. */
  ends: number[]
  powers: number[]
  /** The beam only points: nothing is burnt. */
  pointing: boolean
  /** Seconds. */
  duration: number
  fault?: Fault
}

export type Motion =
  | Run
  | { kind: 'home'; x: number; y: number }
  | { kind: 'light'; power: number }
  | { kind: 'wait'; duration: number }
  | { kind: 'fault'; fault: Fault }

export interface Fault {
  /** What the machine says about it. */
  word: string
  text: string
}

export interface MotionLimits {
  /** Millimetres a second squared. */
  vectorAcceleration: number
  rasterAcceleration: number
  /** Turns by more than this many degrees are taken from a stop. */
  stopAngle: number
}

export interface Area {
  width: number
  height: number
}

const LIMIT = 'err:limitCheck'
const REFUSED = 'ok:ERROR'
/** How far the head may travel beyond the work area before it meets a switch, and the beam before it is a fault. */
const TRAVEL_MARGIN = 40_000
const BEAM_MARGIN = 100

/** Turns program lines into stretches of motion and says where the program is at fault. */
export class Interpreter {
  /** Stretches that are ready to be run, oldest first. */
  readonly motions: Motion[] = []
  /** The program has switched the motors off: nothing but light and the way home may follow. */
  ended = false
  /** The program has switched the motors on, as every one does that moves the head along lines. */
  started = false
  private rest = ''
  private offsetX = 0
  private offsetY = 0
  private relative = false
  private rapid = false
  private feed = 1000
  private rapidFeed = 6000
  private power = 0
  private enabled = false
  private pointing = false
  private rotary = false
  private raster = false
  private pending: Run | null = null
  private entrySpeed = 0

  constructor(
    public x: number,
    public y: number,
    private area: Area,
    private readonly limits: MotionLimits,
  ) {}

  get workArea(): Area {
    return this.area
  }

  /** Takes the next piece of the program; it may end within a line. */
  push(text: string) {
    const program = this.rest + text
    let start = 0
    for (;;) {
      const end = program.indexOf('\n', start)
      if (end < 0) break
      this.readLine(program, start, end)
      start = end + 1
    }
    this.rest = program.slice(start)
  }

  /** Lets out the last stretch, which otherwise waits for the direction of the next one. */
  flush() {
    this.release(0)
  }

  finish() {
    if (this.rest) this.push('\n')
    if (this.power > 0 && !this.pointing) this.complain(REFUSED, 'ends with the laser on')
    this.flush()
  }

  private readLine(text: string, start: number, end: number) {
    let index = start
    let command = -1
    let motion = -1
    let setPosition = false
    let x = NaN
    let y = NaN
    let feed = NaN
    let power = NaN
    let pause = NaN
    while (index < end) {
      const letter = text.charCodeAt(index) & ~0x20
      if (letter < 0x41 || letter > 0x5a) {
        if (text.charCodeAt(index) === 0x23) return this.readComment(text, index, end)
        index++
        continue
      }
      let next = index + 1
      while (next < end && isNumberPart(text.charCodeAt(next))) next++
      const value = readNumber(text, index + 1, next)
      index = next
      if (letter === 0x58) x = value
      else if (letter === 0x53) power = value
      else if (letter === 0x59) y = value
      else if (letter === 0x46) feed = value
      else if (letter === 0x50) pause = value
      else if (letter === 0x4d) command = value
      else if (letter === 0x47) {
        if (value === 0 || value === 1) motion = value
        else if (value === 90) this.relative = false
        else if (value === 91) this.relative = true
        else if (value === 92) setPosition = true
        else if (value === 4) command = -4
      }
    }
    if (command >= 0) return this.runCommand(command, x, y, power)
    if (command === -4) return this.wait(pause)
    if (motion >= 0) this.rapid = motion === 0
    if (feed > 0) {
      if (this.rapid) this.rapidFeed = feed
      else this.feed = feed
    }
    if (setPosition) {
      if (!Number.isNaN(x)) this.offsetX = this.x - Math.round(x * 1000)
      if (!Number.isNaN(y)) this.offsetY = this.y - Math.round(y * 1000)
      return
    }
    if (!Number.isNaN(power)) this.power = power
    if (!Number.isNaN(x) || !Number.isNaN(y)) this.move(x, y)
  }

  private readComment(text: string, start: number, end: number) {
    if (!text.startsWith('# blockConfig=', start)) return
    this.raster = !/"isVector":\s*true/.test(text.slice(start, end))
  }

  private runCommand(command: number, x: number, y: number, power: number) {
    if (command === 17) {
      this.enabled = this.started = power === 1
      this.ended = false
    } else if (command === 18) {
      if (this.power > 0 && !this.pointing) this.complain(REFUSED, 'ends with the laser on')
      this.power = 0
      this.enabled = false
      this.ended = true
    } else if (command === 207) this.pointing = power === 0
    else if (command === 205) this.area = { width: x, height: y }
    else if (command === 101) this.rotary = false
    else if (command === 102) this.rotary = true
    else if (command === 5) this.power = 0
    else if (command === 9) {
      this.flush()
      this.motions.push({ kind: 'light', power })
    } else if (command === 28) {
      this.flush()
      this.motions.push({ kind: 'home', x: this.x, y: this.y })
      this.x = this.y = this.offsetX = this.offsetY = 0
      this.ended = true
    }
  }

  private wait(seconds: number) {
    this.flush()
    if (seconds > 0) this.motions.push({ kind: 'wait', duration: seconds })
  }

  private move(x: number, y: number) {
    const toX = Number.isNaN(x) ? this.x : Math.round(x * 1000) + (this.relative ? this.x : this.offsetX)
    const toY = Number.isNaN(y) ? this.y : Math.round(y * 1000) + (this.relative ? this.y : this.offsetY)
    const dx = toX - this.x
    const dy = toY - this.y
    const length = dy === 0 ? Math.abs(dx) : dx === 0 ? Math.abs(dy) : Math.hypot(dx, dy)
    if (!length) return
    const fault = this.faultOf(toX, toY)
    const directionX = dx / length
    const directionY = dy / length
    const speed = (this.rapid ? this.rapidFeed : this.feed) / 60
    const last = this.pending
    if (
      last &&
      last.speed === speed &&
      last.rapid === this.rapid &&
      last.pointing === this.pointing &&
      !last.fault &&
      !fault &&
      Math.abs(last.directionX - directionX) < 1e-9 &&
      Math.abs(last.directionY - directionY) < 1e-9
    ) {
      last.length += length
      last.ends.push(last.length)
      last.powers.push(this.rapid ? 0 : this.power)
    } else {
      this.release(last ? this.cornerSpeed(last, directionX, directionY, speed) : 0)
      this.pending = {
        kind: 'run',
        x: this.x,
        y: this.y,
        directionX,
        directionY,
        length,
        speed,
        rapid: this.rapid,
        ends: [length],
        powers: [this.rapid ? 0 : this.power],
        pointing: this.pointing,
        duration: 0,
        fault,
      }
    }
    this.x = toX
    this.y = toY
  }

  private faultOf(toX: number, toY: number): Fault | undefined {
    if (!this.enabled) return { word: REFUSED, text: 'moves without M17 S1' }
    const isLit = this.power > 0 && !this.pointing
    if (this.rapid && isLit) return { word: REFUSED, text: 'travels with the laser on' }
    const margin = isLit ? BEAM_MARGIN : TRAVEL_MARGIN
    const width = this.area.width * 1000 + margin
    const height = this.rotary ? Infinity : this.area.height * 1000 + margin
    const inside = (x: number, y: number) => x >= -margin && x <= width && (this.rotary || y >= -margin) && y <= height
    if (inside(toX, toY) && (!isLit || inside(this.x, this.y))) return undefined
    const place = `${toX / 1000}, ${toY / 1000}`
    return { word: LIMIT, text: isLit ? `fires outside the work area at ${place}` : `leaves its reach at ${place}` }
  }

  private complain(word: string, text: string) {
    this.flush()
    this.motions.push({ kind: 'fault', fault: { word, text } })
  }

  private release(exitSpeed: number) {
    const run = this.pending
    if (!run) return
    const acceleration = this.raster ? this.limits.rasterAcceleration : this.limits.vectorAcceleration
    run.duration = travelTime(run.length / 1000, run.speed, this.entrySpeed, exitSpeed, acceleration)
    this.motions.push(run)
    this.pending = null
    this.entrySpeed = exitSpeed
  }

  private cornerSpeed(run: Run, directionX: number, directionY: number, speed: number) {
    const cosine = run.directionX * directionX + run.directionY * directionY
    const angle = (Math.acos(Math.max(-1, Math.min(1, cosine))) * 180) / Math.PI
    return Math.min(run.speed, speed) * Math.max(0, 1 - angle / this.limits.stopAngle)
  }
}

/** Seconds for a stretch that is entered and left at given speeds. */
export function travelTime(length: number, speed: number, entry: number, exit: number, acceleration: number) {
  const reachable = Math.sqrt((2 * acceleration * length + entry ** 2 + exit ** 2) / 2)
  const top = Math.min(speed, reachable)
  if (top < Math.max(entry, exit)) return (2 * length) / (entry + exit)
  const ramps = (2 * top ** 2 - entry ** 2 - exit ** 2) / (2 * acceleration)
  return (2 * top - entry - exit) / acceleration + (length - ramps) / top
}

const isNumberPart = (code: number) => (code >= 0x30 && code <= 0x39) || code === 0x2e || code === 0x2d || code === 0x2b

/** Reads a plain decimal number in place, since a photo's program holds millions of them. */
function readNumber(text: string, start: number, end: number): number {
  let value = 0
  let scale = 0
  let sign = 1
  for (let index = start; index < end; index++) {
    const code = text.charCodeAt(index)
    if (code === 0x2d) sign = -1
    else if (code === 0x2e) scale = 1
    else if (code !== 0x2b) {
      value = value * 10 + code - 0x30
      scale *= 10
    }
  }
  return start === end ? NaN : (sign * value) / (scale || 1)
}

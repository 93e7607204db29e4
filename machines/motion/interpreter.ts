import { type AxisState, axesAtRest, FURTHER, type FurtherAxis } from './axis-state'
import type { Family, Piece, WordValues } from './family'
import { BEAM } from './marks'
import { isNumberPart, readNumber } from './numbers'
import type { AxisPlaces, Marking, Tool } from './tool'
import { travelTime } from './travel-time'

// Positions and lengths are whole micrometres, so that sums of offsets never drift off a cell.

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
  /** Half the width of each piece where the beam is out of focus (µm). */
  spreads?: number[]
  /** The beam only points: nothing is burnt. */
  pointing: boolean
  /** Medium of the marks that the beam leaves. */
  medium: string
  /** Marks that a tool makes on stretches of the way. */
  markings?: { mark: Marking; start: number; end: number }[]
  /** The axes at its start, and stretches on which others go along. */
  axes: AxisState
  turns?: { from: AxisState; to: AxisState; start: number; end: number }[]
  /** Seconds. */
  duration: number
  fault?: Fault
}

export type Motion =
  | Run
  /** The way home: from where, and where to. */
  | { kind: 'home'; x: number; y: number; toX: number; toY: number; from: AxisState; to: AxisState }
  | { kind: 'light'; power: number }
  /** The head stands; other axes may move. */
  | { kind: 'wait'; duration: number; mark?: Marking; from: AxisState; to: AxisState }
  | { kind: 'fault'; fault: Fault }

export interface Fault {
  /** Message of the machine about it, if any. */
  word?: string
  text: string
}

export interface MotionLimits {
  /** Millimetres a second squared. */
  vectorAcceleration: number
  rasterAcceleration: number
  /** Turns by more than this many degrees are taken from a stop. */
  stopAngle: number
}

export type JobFiles = (name: string) => Uint8Array | undefined

export interface Area {
  width: number
  height: number
}

/**
 * Ways that the head may travel beyond the work area before it meets a switch, and the beam before it is a fault (µm).
 */
const TRAVEL_MARGIN = 40_000
const BEAM_MARGIN = 100
/** Distance by which a beam may miss the top of a round piece (µm). */
const TOP_MARGIN = 300
/** Micrometres by which the beam is wider to either side for each millimetre out of focus. */
const SPREAD_MICROMETRES_PER_MM = 60
/** Over uneven material the beam is followed in steps of this length. */
const FOCUS_STEP = 1000
const AXIS_AT: Record<number, FurtherAxis> = Object.fromEntries(FURTHER.map((axis) => [axis.charCodeAt(0), axis]))

/** Lines are read by the codes of their letters: texts would be made anew for each of millions. */
const [A, F, G, M, P, S, X, Y, Z, HASH] = Array.from('AFGMPSXYZ#', (letter) => letter.charCodeAt(0))
const UPPER_CASE = ~0x20

/** Turns program lines into stretches of motion and says where the program is at fault. */
export class Interpreter {
  /** Stretches that are ready to be run, oldest first. */
  readonly motions: Motion[] = []
  /** The program has switched the motors off: nothing but light and the way home may follow. */
  ended = false
  /** The program has switched the motors on, as every one does that moves the head along lines. */
  started = false
  // What words of the family change
  /** The beam only shows the way. */
  pointing = false
  /** Power as the program has set it. */
  power = 0
  /** Along this axis the work area never ends: a cylinder turns under the head. */
  endless?: 'X' | 'Y'
  /** Tool that works in the beam's place. */
  tool?: Tool
  /** Whether the beam burns at all where a family has a word for that. */
  beam: boolean
  /** Whether the height axis obeys, where a family has words for that. */
  canRise = true
  /** Clamps and thick edges stand on the way to the first mark: the head must be up until it is there. */
  meetsClamps = false
  /** The name under which the beam's marks are kept: machines may have several. */
  medium = BEAM

  /** Height of the material under a place on the bed, in millimetres. */
  material?: (x: number, y: number) => number
  /** Files that came with the program, by their names. */
  files?: JobFiles

  private rest = ''
  private rapid = false
  private feed = 1000
  private rapidFeed = 6000
  private enabled: boolean
  private raster = false
  private pending: Run | null = null
  private entrySpeed = 0
  /** The side of zero on which the program works, for families that have two. */
  private readonly sides = { X: 1, Y: 1, Z: 1 }
  /** The axis along which a turned piece is unrolled, and the units of U for a millimetre of its surface. */
  private unrolled: { along: 'X' | 'Y'; factor: number } = { along: 'Y', factor: 1 }
  private hasTurned = false
  /** Takes the place of what the notes say where words of the family tell it. */
  private piece?: Piece
  /** Way from the axes to the tool or beam that works (µm). */
  private beside = { X: 0, Y: 0 }

  constructor(
    public x: number,
    public y: number,
    public area: Area,
    private readonly limits: MotionLimits,
    private readonly family: Family,
    /** As the program before has left them. */
    public axes = axesAtRest(family.origin),
  ) {
    this.enabled = !family.waits?.motors
    this.beam = !family.waits?.beam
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
    if (this.isLit) this.refuse('ends with the laser on')
    this.flush()
  }

  // What words can do

  start(isOn = true) {
    this.enabled = isOn
    this.started = isOn
    this.ended = false
  }

  end() {
    if (this.isLit) this.refuse('ends with the laser on')
    this.power = 0
    this.enabled = !this.family.waits?.motors
    this.ended = true
  }

  home() {
    this.flush()
    const { x, y, axes: from } = this
    const rest = axesAtRest(this.family.origin)
    this.axes = { ...rest, places: { ...from.places, Z: 0 }, isRelative: from.isRelative }
    this.x = rest.zeros.X
    this.y = rest.zeros.Y
    this.motions.push({ kind: 'home', x, y, toX: this.x, toY: this.y, from, to: this.axes })
    this.ended = true
  }

  light(power: number) {
    this.flush()
    this.motions.push({ kind: 'light', power })
  }

  wait(seconds: number, mark?: Marking, from = this.axes) {
    this.flush()
    if (seconds > 0 || mark)
      this.motions.push({ kind: 'wait', duration: Math.max(seconds, 0) || 0, mark, from, to: this.axes })
  }

  /** The head stays, but what works is now so far beside its axes, in millimetres, and U may carry a piece. */
  lay(x: number, y: number, piece?: Piece) {
    this.piece = piece
    this.endless = piece?.top === undefined ? undefined : piece.along
    this.beside = { X: x * 1000, Y: y * 1000 }
    this.stepAside(piece)
  }

  private stepAside(piece?: Piece) {
    this.flush()
    const { axes, beside } = this
    const way = piece?.at(axes.places.U) ?? 0
    const X = beside.X + (piece?.along === 'X' ? way : 0)
    const Y = beside.Y + (piece?.along === 'Y' ? way : 0)
    this.x += X - axes.aside.X
    this.y += Y - axes.aside.Y
    this.axes = { ...axes, aside: { X, Y } }
  }

  /** The program asks for something that the machine cannot do. */
  refuse(text: string) {
    this.flush()
    this.motions.push({ kind: 'fault', fault: this.mistake(text) })
  }

  private mistake(text: string): Fault {
    return { word: this.family.says?.mistake, text }
  }

  private get isLit() {
    return this.power > 0 && this.beam && !this.pointing
  }

  private readLine(text: string, start: number, end: number) {
    if (this.family.forgetsSteps) this.setRelative(false)
    let index = start
    let isWord = false
    let isPause = false
    let motion = -1
    let setPosition = false
    let further: Partial<Record<FurtherAxis, number>> | undefined
    let x = NaN
    let y = NaN
    let feed = NaN
    let power = NaN
    let pause = NaN
    while (index < end) {
      const letter = text.charCodeAt(index) & UPPER_CASE
      if (letter < A || letter > Z) {
        if (text.charCodeAt(index) === HASH) return this.readComment(text, index, end)
        index++
        continue
      }
      let next = index + 1
      while (next < end && isNumberPart(text.charCodeAt(next))) next++
      const value = readNumber(text, index + 1, next)
      index = next
      if (letter === X) x = value
      else if (letter === S) power = value
      else if (letter === Y) y = value
      else if (letter === F) feed = value
      else if (letter === P) pause = value
      else if (letter === M) isWord = true
      else if (letter === G) {
        if (value === 0 || value === 1) motion = value
        else if (value === 90) this.setRelative(false)
        else if (value === 91) this.setRelative(true)
        else if (value === 92) setPosition = true
        else if (value === 4) isPause = true
        else isWord = true
      } else if (letter in AXIS_AT) (further ??= {})[AXIS_AT[letter]] = value
    }
    if (isWord) return this.runWords(text.slice(start, end))
    if (isPause) return this.wait(pause)
    if (motion >= 0) this.rapid = motion === 0
    if (feed > 0) {
      if (this.rapid) this.rapidFeed = feed
      else this.feed = feed
    }
    if (setPosition) return this.countFrom({ ...further, X: x, Y: y })
    if (!Number.isNaN(power)) this.power = power
    if (further) this.moveFurther(x, y, further)
    else if (!Number.isNaN(x) || !Number.isNaN(y)) this.move(this.targetX(x), this.targetY(y))
  }

  private setRelative(isRelative: boolean) {
    if (this.axes.isRelative !== isRelative) this.axes = { ...this.axes, isRelative }
  }

  /** The axes stand, and are told their places. */
  private countFrom(told: Partial<AxisPlaces>) {
    this.flush()
    const { x, y, axes } = this
    const places: AxisPlaces = { ...axes.places, X: x - axes.aside.X, Y: y - axes.aside.Y }
    const zeros = { ...axes.zeros }
    for (const axis of ['X', 'Y', ...FURTHER] as const) {
      const place = told[axis] ?? NaN
      if (!Number.isNaN(place)) zeros[axis] = places[axis] - Math.round(place * 1000)
    }
    this.axes = { ...axes, zeros }
  }

  private readComment(text: string, start: number, end: number) {
    if (text.startsWith('# blockConfig=', start)) this.raster = !/"isVector":\s*true/.test(text.slice(start, end))
    else if (text.startsWith('# gc=', start)) {
      const [, keys, factor] = /"keys":(\[.*?\]),"rm":(-?[\d.]+)/.exec(text.slice(start, end)) ?? []
      if (keys) this.unroll(keys.includes('x') ? 'Y' : 'X', factor)
    } else if (text.startsWith('# transform=', start)) {
      const rows = text.slice(start, end)
      const [, factor] = /"targetKey":"U","factor":([-\d.e]+)/.exec(rows) ?? []
      if (factor) this.unroll(rows.includes('"targetKey":"X"') ? 'Y' : 'X', factor)
    }
  }

  private unroll(along: 'X' | 'Y', factor: string) {
    this.unrolled = { along, factor: Number(factor) || 1 }
  }

  /**
   * What U turns, as far as the notes tell. The surface that has come under the head lies on the bed as if it were
   * flat.
   */
  private get turned(): Piece {
    const { along, factor } = this.unrolled
    return { along, at: (u) => u / (this.family.turnsBack ? -factor : factor) }
  }

  private runWords(line: string) {
    const values: WordValues = {}
    const words: string[] = []
    for (const [, letter, number] of line.toUpperCase().matchAll(/([A-Z])\s*([-+.\d]*)/g)) {
      values[letter] = number ? Number(number) : NaN
      if (letter === 'M' || letter === 'G') words.push(letter + values[letter])
    }
    for (const word of words) this.family.words[word]?.(this, values, line)
  }

  private targetX(x: number) {
    const { zeros, aside } = this.axes
    return Number.isNaN(x) ? this.x : this.target('X', x, this.x, zeros.X + aside.X)
  }

  private targetY(y: number) {
    const { zeros, aside } = this.axes
    return Number.isNaN(y) ? this.y : this.target('Y', y, this.y, zeros.Y + aside.Y)
  }

  private target(axis: string, value: number, place: number, offset: number) {
    const { sides } = this
    const { isRelative } = this.axes
    let way = Math.round(value * 1000)
    if (this.family.hasTwoSides && isSided(axis)) {
      if (way && !isRelative) sides[axis] = Math.sign(way)
      way *= sides[axis]
    }
    return way + (isRelative ? place : offset)
  }

  /** Other axes go along with the head, or take their own time while it stands. */
  private moveFurther(x: number, y: number, targets: Partial<Record<FurtherAxis, number>>) {
    if (targets.Z !== undefined && !this.canRise) return this.refuse('moves a height axis that is not switched on')
    if (targets.U !== undefined && !this.hasTurned) {
      this.hasTurned = true
      // The program before may have left the piece turned.
      if (!this.piece && this.axes.places.U) this.stepAside(this.turned)
    }
    const { axes } = this
    const from = axes.places
    const places = { ...from }
    let way = 0
    for (const axis of FURTHER) {
      const target = targets[axis]
      if (target === undefined) continue
      places[axis] = this.target(axis, target, from[axis], axes.zeros[axis])
      if (axis !== 'U') way = Math.max(way, Math.abs(places[axis] - from[axis]))
    }
    if (targets.Z !== undefined) this.family.onHeight?.(places.Z / 1000)
    const { along, at } = this.piece ?? this.turned
    const surface = Math.round(at(places.U)) - Math.round(at(from.U))
    let toX = this.targetX(x)
    let toY = this.targetY(y)
    let pace = 1
    if (surface) {
      if (!this.piece) this.endless = along
      // The axis keeps the feed in its own units, whatever way they make on the piece.
      const beside = along === 'X' ? toY - this.y : toX - this.x
      const exact = at(places.U) - at(from.U)
      pace = Number((Math.hypot(beside, exact) / Math.hypot(beside, places.U - from.U)).toFixed(3))
      if (along === 'X') toX += surface
      else toY += surface
    }
    const aside = surface ? { ...axes.aside, [along]: axes.aside[along] + surface } : axes.aside
    this.axes = { ...axes, places, aside }
    if (toX !== this.x || toY !== this.y) return this.move(toX, toY, axes, pace)
    if (way)
      this.wait((way / 1000 / (this.rapid ? this.rapidFeed : this.feed)) * 60, this.useTool(from, toX, toY), axes)
  }

  private useTool(from: AxisState['places'], toX: number, toY: number): Marking | undefined {
    if (!this.tool || this.pointing) return undefined
    return this.tool.move({ ...from, X: this.x, Y: this.y }, { ...this.axes.places, X: toX, Y: toY }, this.rapid)
  }

  private move(toX: number, toY: number, from = this.axes, pace = 1) {
    const dx = toX - this.x
    const dy = toY - this.y
    const length = dy === 0 ? Math.abs(dx) : dx === 0 ? Math.abs(dy) : Math.hypot(dx, dy)
    if (!length) return
    const mark = this.useTool(from.places, toX, toY)
    const fault = this.faultOf(toX, toY) ?? this.clampOnWay(!!mark)
    const speed = ((this.rapid ? this.rapidFeed : this.feed) / 60) * pace
    const run = this.runTowards(dx / length, dy / length, speed, from, fault)
    if (mark) {
      run.markings ??= []
      run.markings.push({ mark, start: run.length, end: run.length + length })
    }
    if (from !== this.axes) {
      run.turns ??= []
      run.turns.push({ from, to: this.axes, start: run.length, end: run.length + length })
    }
    this.extend(run, length, from.places.Z)
    this.x = toX
    this.y = toY
  }

  /** The run under way if it goes on like this, or a new one. */
  private runTowards(directionX: number, directionY: number, speed: number, axes: AxisState, fault?: Fault): Run {
    const { pending: last, rapid, pointing, medium } = this
    const goesOn =
      last &&
      last.speed === speed &&
      last.rapid === rapid &&
      last.pointing === pointing &&
      last.medium === medium &&
      !last.fault &&
      !fault &&
      Math.abs(last.directionX - directionX) < 1e-9 &&
      Math.abs(last.directionY - directionY) < 1e-9
    if (goesOn) return last
    this.release(last ? this.cornerSpeed(last, directionX, directionY, speed) : 0)
    const run: Run = {
      kind: 'run',
      x: this.x,
      y: this.y,
      directionX,
      directionY,
      length: 0,
      speed,
      rapid,
      ends: [],
      powers: [],
      pointing,
      medium,
      axes,
      duration: 0,
      fault,
    }
    this.pending = run
    return run
  }

  /** Adds a piece to a run; out of focus its beam is weaker. The head may rise or sink on the way. */
  private extend(run: Run, length: number, fromZ: number) {
    const { focus } = this.family
    const toZ = this.axes.places.Z
    const power = this.rapid || !this.beam ? 0 : this.power
    if (!power || !focus || run.pointing) {
      run.length += length
      run.ends.push(run.length)
      run.powers.push(power)
      return
    }
    const steps = this.material || fromZ !== toZ ? Math.ceil(length / FOCUS_STEP) : 1
    for (let step = 0; step < steps; step++) {
      const share = (step + 0.5) / steps
      const middle = share * length
      const height = this.material?.(
        (this.x + run.directionX * middle) / 1000,
        (this.y + run.directionY * middle) / 1000,
      )
      const off = (fromZ + (toZ - fromZ) * share) / 1000 - focus.sharpAt(height ?? 0)
      run.length += length / steps
      run.ends.push(run.length)
      run.powers.push(power / (1 + (off / focus.depth) ** 2))
      if (!focus.blur || Math.abs(off) <= focus.blur.from) continue
      focus.blur.complain()
      ;(run.spreads ??= [])[run.ends.length - 1] = Math.abs(off) * SPREAD_MICROMETRES_PER_MM
    }
  }

  private faultOf(toX: number, toY: number): Fault | undefined {
    if (!this.enabled) return this.mistake('moves without M17 S1')
    const { piece } = this
    const { aside } = this.axes
    const isLit = this.isLit && !(this.rapid && this.family.travelsDark)
    if (this.rapid && isLit) return this.mistake('travels with the laser on')
    const across = piece?.along === 'X' ? toX - aside.X : toY - aside.Y
    if (isLit && piece?.top !== undefined && Math.abs(across - piece.top * 1000) > TOP_MARGIN)
      return this.mistake(`fires beside the top of the piece, at ${across / 1000}`)
    // A beam that only shows the way may show it anywhere.
    if (this.pointing) return undefined
    const margin = isLit ? BEAM_MARGIN : TRAVEL_MARGIN
    const fits = (place: number, size: number, axis: 'X' | 'Y') =>
      this.endless === axis || (place >= -margin && place <= size * 1000 + margin)
    const inside = (x: number, y: number) => fits(x, this.area.width, 'X') && fits(y, this.area.height, 'Y')
    if (inside(toX, toY) && (!isLit || inside(this.x, this.y))) return undefined
    const place = `${toX / 1000}, ${toY / 1000}`
    return {
      word: this.family.says?.beyondReach,
      text: isLit ? `fires outside the work area at ${place}` : `leaves its reach at ${place}`,
    }
  }

  private clampOnWay(marks: boolean): Fault | undefined {
    if (!this.meetsClamps || this.pointing) return undefined
    if (marks || (this.isLit && !this.rapid)) this.meetsClamps = false
    else if (this.rapid && this.axes.places.Z) return this.mistake('travels to its first mark with the head down')
    return undefined
  }

  private release(wantedSpeed: number) {
    const run = this.pending
    if (!run) return
    const acceleration = this.raster ? this.limits.rasterAcceleration : this.limits.vectorAcceleration
    const length = run.length / 1000
    const exitSpeed = Math.min(wantedSpeed, Math.sqrt(this.entrySpeed ** 2 + 2 * acceleration * length))
    run.duration = travelTime(length, run.speed, this.entrySpeed, exitSpeed, acceleration)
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

const isSided = (axis: string): axis is 'X' | 'Y' | 'Z' => axis === 'X' || axis === 'Y' || axis === 'Z'

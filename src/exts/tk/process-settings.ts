import { LASER_POWER, type FrameLimits } from '@lathmere/framework'

/** The head that finds the start with a red dot of its own. */
export const RED_DOT_HEAD = LASER_POWER.TWO

type ByPower<T> = Partial<Record<string, T>>

export interface LowLightEntry {
  /** The setting that a newly fitted head starts with, in percent. */
  value: number
  /** The power that the machine is told for a setting. */
  formula?: (level: number) => number
}

interface TimeConfig {
  vectorAccel: number
  bitmapAccel: number
  thresholdAngle: number
}

export interface Point {
  x: number
  y: number
}

const framing = (power: number) => ({
  power: { min: 1, max: 10, default: power },
  speed: { min: 80, max: 180, default: 160 },
})

const common = {
  /** Framing by head power: percent and mm/s. */
  walkBorder: {
    5: framing(3),
    10: framing(3),
    20: framing(2),
    40: framing(5),
    default: framing(3),
  } as Record<string, FrameLimits>,
  buildParams: {
    delta: 0.1,
    neg_sign: 0,
    swap_xy: 0,
    enableRelative: false,
    accel: { defaultValue: 2500, list: [{ key: RED_DOT_HEAD, value: 500 }] },
    rollerMultiple: 0.6,
  },
}

const lowLightPower = (formula: (level: number) => number): ByPower<LowLightEntry> => ({
  [LASER_POWER.FORTY]: { value: 5, formula },
  [LASER_POWER.TWENTY]: { value: 2 },
})

/** The way from the point by which a head is placed to where its beam falls, in millimetres. */
const headOffsets = (x: number): ByPower<Point> => ({
  ...Object.fromEntries([0, 5, 10, 20].map((power) => [power, { x, y: 0 }])),
  40: { x: 0, y: 21 },
})

const time = (vectorAccel: number, bitmapAccel: number, thresholdAngle = 91): TimeConfig => ({
  vectorAccel,
  bitmapAccel,
  thresholdAngle,
})

function timeConfig(onCylinder: TimeConfig, withRedDot: TimeConfig, otherwise: TimeConfig) {
  return (mode: string, power: unknown): TimeConfig => {
    if (mode === 'LASER_CYLINDER') return onCylinder
    return Number(power) === RED_DOT_HEAD ? withRedDot : otherwise
  }
}

const newerTimeConfig = timeConfig(time(150, 145), time(46, 46, 175), time(1000, 3000))
const newerLowLight = lowLightPower((level) => level / 5)
const RED_DOT_OFFSET = { [RED_DOT_HEAD]: { x: 0, y: 0 } }

export const TK1_PROCESS = {
  ...common,
  timeConfig: timeConfig(time(330, 400), time(150, 150), time(330, 3000)),
  lowLightPower: lowLightPower((level) => (level * 9) / 50),
  powerMapOffset: headOffsets(16),
}

export type TkProcessSettings = typeof TK1_PROCESS

export const TK2_PROCESS: TkProcessSettings = {
  ...common,
  timeConfig: newerTimeConfig,
  lowLightPower: newerLowLight,
  powerMapOffset: { ...headOffsets(16), ...RED_DOT_OFFSET },
}

export const TK3_PROCESS: TkProcessSettings = {
  ...common,
  timeConfig: newerTimeConfig,
  lowLightPower: newerLowLight,
  powerMapOffset: { ...headOffsets(16.8), ...RED_DOT_OFFSET },
}

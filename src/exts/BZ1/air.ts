import type { Bz1Info } from './info'

/** Flow of the newer pump in its own measure, for its least and its full percentage. */
const FLOW = { least: 2925, full: 3900 }
export const LEAST_PERCENT = 75
const SPAN = 100 - LEAST_PERCENT

export const flowPercent = (flow: number = FLOW.full): number =>
  flow < FLOW.least || flow > FLOW.full
    ? LEAST_PERCENT
    : LEAST_PERCENT + ((flow - FLOW.least) * SPAN) / (FLOW.full - FLOW.least)

export const flowOf = (percent: number): number =>
  percent < LEAST_PERCENT || percent > 100
    ? FLOW.least
    : FLOW.least + ((percent - LEAST_PERCENT) * (FLOW.full - FLOW.least)) / SPAN

/** 0 is off, 4 the strongest. */
export interface AirGears {
  readonly cut: number
  readonly engrave: number
}
export const AIR_GEARS: AirGears = { cut: 4, engrave: 1 }
const STRONGEST = 4

const WEAK_HEADS: readonly number[] = [2, 3]
/** Whether the head is one of those that set nothing on fire and need no air, but get hot. */
export const isWeak = ({ power }: Pick<Bz1Info, 'power'>): boolean => WEAK_HEADS.includes(Number(power))

/** Gears of the air pump while the laser works; nothing where the machine has none. */
export function airGears(info: Bz1Info): AirGears | undefined {
  const { hasAirAssist, airPumpV2, airflow = 100, airGears } = info
  if (isWeak(info) || !(hasAirAssist || airPumpV2)) return undefined
  if (!airPumpV2) return airGears
  const cut = 1 + Math.round(((airflow - LEAST_PERCENT) * (STRONGEST - 1)) / SPAN)
  return { cut, engrave: AIR_GEARS.engrave }
}

import { PROCESSING_TYPE } from '@/common/enums'
import type { ConfigItem, DeviceConfig } from '../materials/config-lists'

/** A head of the machine, as the cloud names it. */
export interface LaserMode {
  name: string
  power: ConfigItem<number>
  source: ConfigItem
}

/** Ids are those of the cloud's list. */
export const PROCESS_TYPES = [
  { id: 401, code: PROCESSING_TYPE.VECTOR_ENGRAVING, label: 'device.processing_type.line_engrave' },
  { id: 402, code: PROCESSING_TYPE.FILL_VECTOR_ENGRAVING, label: 'device.processing_type.fill_engrave' },
  { id: 403, code: PROCESSING_TYPE.VECTOR_CUTTING, label: 'device.processing_type.line_cut' },
] as const
export type ProcessType = (typeof PROCESS_TYPES)[number]

const LEAST_TO_CUT = 5
const INFRARED = { code: 'red', short: 'IR' }
const BLUE = { code: 'blue', short: 'BL' }

/** Two light sources of the same power, as the machine tells its watts, are told apart by their names. */
export function laserModesOf(
  { laserIDList }: DeviceConfig,
  powers: readonly ConfigItem<number>[],
  sources: readonly ConfigItem[],
  watts: readonly number[],
): LaserMode[] {
  const modes = laserIDList.flatMap((id) => {
    const power = powers.find((each) => each.id === id)
    if (!power) return []
    const isTwice = watts.filter((each) => each === power.code).length > 1
    const lights = isTwice ? [INFRARED, BLUE] : [power.code > LEAST_TO_CUT ? BLUE : INFRARED]
    return lights.flatMap(({ code, short }) => {
      const source = sources.find((each) => each.code === code)
      return source ? [{ name: isTwice ? `${power.code}w ${short}` : power.name, power, source }] : []
    })
  })
  return modes.sort((a, b) => a.power.code - b.power.code)
}

export const processTypesOf = (mode?: LaserMode): ProcessType[] =>
  PROCESS_TYPES.filter(
    ({ code }) => code !== PROCESSING_TYPE.VECTOR_CUTTING || !mode || mode.power.code >= LEAST_TO_CUT,
  )

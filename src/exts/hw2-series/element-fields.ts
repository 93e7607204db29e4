import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { ELEMENT_FIELDS, passOnce, TAB_FIELDS, type FieldsMap } from '@lathmere/framework'

const FLAT: FieldsMap = {
  ...ELEMENT_FIELDS,
  [TYPE.VECTOR_CUTTING]: [...ELEMENT_FIELDS[TYPE.VECTOR_CUTTING]!, ...TAB_FIELDS],
}

/** A picture on a surface is always scanned in the same way. */
const withoutWays = (type: string) =>
  FLAT[type]!.filter((field) => field !== 'bitmapMode' && field !== 'bitmapScanMode')

const BY_MODE: Readonly<Record<string, FieldsMap | undefined>> = {
  [MODE.LASER_CONVEYOR_FEEDER]: passOnce(FLAT),
  [MODE.CURVE_PROCESS]: {
    ...FLAT,
    [TYPE.FILL_VECTOR_ENGRAVING]: withoutWays(TYPE.FILL_VECTOR_ENGRAVING),
    [TYPE.BITMAP_ENGRAVING]: withoutWays(TYPE.BITMAP_ENGRAVING),
  },
}

/** Fields of an element in a mode. */
export const elementFields = (mode: string): FieldsMap => BY_MODE[mode] ?? FLAT

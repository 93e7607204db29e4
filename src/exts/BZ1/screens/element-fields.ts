import { PROCESSING_MODE as MODE, PROCESSING_TYPE as TYPE } from '@lathmere/common'
import { dropFields, ELEMENT_FIELDS, passOnce, TAB_FIELDS, type FieldsMap } from '@lathmere/framework'

/** Fields of an element by processing type. Material that is fed has to hold together until the end. */
export function elementFields(mode: string): FieldsMap {
  const isFed = mode === MODE.LASER_CONVEYOR_FEEDER
  const map = isFed ? passOnce(ELEMENT_FIELDS) : ELEMENT_FIELDS
  return {
    ...map,
    [TYPE.VECTOR_CUTTING]: [
      ...map[TYPE.VECTOR_CUTTING]!,
      ...dropFields(6, '/doc/bz1/lower-focus'),
      ...(isFed ? TAB_FIELDS : []),
    ],
  }
}

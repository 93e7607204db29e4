import { PROCESSING_MODE, PROCESSING_TYPE } from '@/common/enums'
import type { ElementValues, PageForm } from '@/extension-framework/job/values'
import type { FormValues } from '@/kit'
import type { ParamTestRecord } from './data-source-edit'

/** Copies of an element by row and column; along each axis one parameter changes. */
export interface TestGrid {
  matrixResult: string[][]
  /** Title and axis labels. */
  descriptionResult: string[]
  xCoordinate: { key: string; value: number[] }
  yCoordinate: { key: string; value: number[] }
}

export interface TestConditions {
  mode: string
  maxSpeed: number
  pageValues: PageForm
  elementValues: FormValues
}

const KNIFE_MODES: string[] = [PROCESSING_MODE.KNIFE_CUT, PROCESSING_MODE.PRINTER_KNIFE_CUT]

/** Labels are drawn, or scored where there is only a knife. */
export const labelTypeOf = (mode: string): string =>
  KNIFE_MODES.includes(mode) ? PROCESSING_TYPE.KNIFE_CUTTING : PROCESSING_TYPE.VECTOR_ENGRAVING

/** The values with which each copy of a parameter test is burnt. */
export function paramTestRecord(grid: TestGrid, about: TestConditions): ParamTestRecord {
  const { xCoordinate: x, yCoordinate: y } = grid
  const { mode, maxSpeed, pageValues, elementValues } = about
  const hasRange =
    'powerMinMaxRange' in elementValues && elementValues.processingType === PROCESSING_TYPE.BITMAP_ENGRAVING
  const testDisplays = grid.matrixResult.flatMap((ids, row) =>
    ids.map((id, column) => {
      const value: ElementValues = { [x.key]: x.value[column], [y.key]: y.value[row] }
      if (hasRange) value.powerMinMaxRange = [1, x.value[column]]
      return { id, value }
    }),
  )
  const strength = KNIFE_MODES.includes(mode) ? { cutPressure: 150 } : { power: 50 }
  return {
    testDisplays,
    textDisplays: {
      // A material that was chosen has values for them.
      ids: pageValues.material === 0 ? grid.descriptionResult : [],
      processingType: labelTypeOf(mode),
      value: { speed: Math.ceil(maxSpeed / 2), ...strength },
    },
  }
}

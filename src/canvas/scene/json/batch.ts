import { boundsToRectangle, type Rect } from '@/geometry'
import { DISPLAY_TYPE, type DisplayJSON } from '../display/types'
import { BatchCreator, type BatchParams, type BatchType } from './batch-creator'
import { calcJSONGroupBounds } from './outline'
import { calcFitAndAlignCenterMatrix, transformJSON } from './place'
import { completeTextJSON } from './text'

interface BatchRequest {
  jsons: readonly DisplayJSON[]
  type: BatchType
  params: BatchParams
  /** Area that the result must fit into: it is made smaller if need be, and put into the middle. */
  fitArea?: Rect
}

interface BatchResult {
  displayJSONs: DisplayJSON[]
  /** The ids of a grid's cells, row by row. */
  matrixResult: string[][]
  /** The ids of the texts around it. */
  descriptionResult: string[]
}

/** An array of copies, without a canvas. */
export function batchCreateByJSON({ jsons, type, params, fitArea }: BatchRequest): BatchResult {
  const creator = new BatchCreator()
  const displayJSONs = creator.create(type, jsons, boundsToRectangle(calcJSONGroupBounds(jsons)), params).flat()
  for (const record of displayJSONs) if (record.type === DISPLAY_TYPE.TEXT) completeTextJSON(record)
  if (fitArea) {
    const whole = boundsToRectangle(calcJSONGroupBounds(displayJSONs))
    const matrix = calcFitAndAlignCenterMatrix(whole, fitArea, 'shrink')
    for (const record of displayJSONs) transformJSON(record, matrix)
  }
  const { matrixResult, descriptionResult } = creator
  return { displayJSONs, matrixResult, descriptionResult }
}

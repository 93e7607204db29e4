import { reportFault } from '@/common/faults'
import { boundsToRectangle } from '@/geometry'
import { canvas_debug } from '../config'
import { DISPLAY_TYPE, type DisplayJSON } from '../display/types'
import { writeJobPath, type PathStringExportOptions } from '../export/path-text'
import { calcJSONBounds, displayJSONToPathData } from './outline'
import { getJSONMatrix } from './place'

interface JSONJobOptions {
  displayJSONs?: readonly DisplayJSON[]
  /** Filled shapes go as paths, not as pictures. */
  vectorAsNoFill?: boolean
  pathOptions?: PathStringExportOptions
  /** Draws a record that goes as a picture. */
  renderImage?(record: DisplayJSON): Promise<ImageData>
}

export interface JSONJobItem extends DisplayJSON {
  width: number
  height: number
  path?: string
  imgData?: Uint8ClampedArray
  oWidth?: number
  oHeight?: number
}

/** Job data of displays that are on no canvas. A record that fails is left out. */
export async function getCanvasDataByJSON(options: JSONJobOptions): Promise<JSONJobItem[]> {
  const items: JSONJobItem[] = []
  for (const record of options.displayJSONs ?? []) {
    try {
      items.push({ ...record, ...(await exportRecord(record, options)), ...boundsToRectangle(calcJSONBounds(record)) })
    } catch (error) {
      reportFault('A display was left out of the job:', error)
    }
  }
  if (canvas_debug.logGetCanvasData) console.log('[Canvas-getCanvasData]', items)
  return items
}

async function exportRecord(record: DisplayJSON, options: JSONJobOptions): Promise<Partial<JSONJobItem>> {
  const isPicture = record.type === DISPLAY_TYPE.BITMAP || (record.isFill && !options.vectorAsNoFill)
  if (!isPicture) {
    const { pathOptions } = options
    const outline = displayJSONToPathData(record).transform(getJSONMatrix(record), pathOptions)
    return { path: writeJobPath(outline, record.isClosePath, pathOptions) }
  }
  if (!options.renderImage) throw new Error('There is no canvas to draw the picture')
  const { data, width, height } = await options.renderImage(record)
  return { imgData: data, oWidth: width, oHeight: height }
}

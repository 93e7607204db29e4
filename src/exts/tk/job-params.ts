import { SCAN_ORDER, toFixedNumber, type TransformRow } from '@lathmere/common'
import {
  LOCATE_MODE,
  rotateMultipleOf,
  type Area,
  type Job,
  type JobParams,
  type Page,
  type PageForm,
} from '@lathmere/framework'
import { isEqual } from 'es-toolkit'
import { hasRedDot, isFromOrigin, type TkInfo } from './info'
import type { Point, TkProcessSettings } from './process-settings'
import type { StartPoint } from './templates'

/** Points of a job's box at which its head may stand. */
const START_POINTS = 9

type HeadInfo = Pick<TkInfo, 'power' | 'gMode' | 'redCrossOffsetX' | 'redCrossOffsetY'>

interface JobAbout {
  page: Page
  area: Area
  process: TkProcessSettings
  info: HeadInfo
  isFrame: boolean
}

/** Motion of the machine for a job. Values that are left out stay as the job's parser has them. */
export function jobParams({ page, area, process, info, isFrame }: JobAbout): Partial<JobParams> {
  const { form } = page
  const { accel, rollerMultiple, ...fixed } = process.buildParams
  const offset = jobOffset(process, info, form, isFrame)
  const rotateMultiple = rotateMultipleOf(page, rollerMultiple)
  const axis = (originalKey: string, targetKey: string, by: number): TransformRow => ({
    originalKey,
    targetKey,
    factor: 1,
    offset: -by || 0,
  })
  return {
    ...fixed,
    accel: accel.list.find(({ key }) => key === Number(info.power))?.value ?? accel.defaultValue,
    ...(rotateMultiple !== undefined && { rotateMultiple }),
    size: { w: area.width, h: area.baseHeight || area.height },
    offset,
    start: { x: 0, y: 0, z: 0 },
    processDirection: {
      direct: form.scanDirection === SCAN_ORDER.BOTTOM_TO_TOP ? SCAN_ORDER.BOTTOM_TO_TOP : SCAN_ORDER.LEFT_TO_RIGHT,
      angle: 0,
    },
    transform: [axis('P1', 'X', offset.x), axis('P2', 'Y', offset.y)],
  }
}

/**
 * The way from the cross by which the user places the job to the beam; the other ways of placing use the beam itself.
 */
export function jobOffset(
  { powerMapOffset }: TkProcessSettings,
  { power, gMode, redCrossOffsetX, redCrossOffsetY }: HeadInfo,
  form: PageForm,
  isFrame = false,
): Point {
  const isAbsolute = isFromOrigin(form)
  if (hasRedDot({ power }) || gMode !== LOCATE_MODE.RED_CROSS || (isAbsolute && !isFrame)) return { x: 0, y: 0 }
  const cross = { x: redCrossOffsetX, y: redCrossOffsetY }
  if (isFrame && !isAbsolute) return cross
  const head = powerMapOffset[String(power)]
  if (!head) return { x: 0, y: 0 }
  const sign = isAbsolute ? 1 : -1
  return { x: toFixedNumber(cross.x + sign * head.x, 4), y: toFixedNumber(cross.y + sign * head.y, 4) }
}

/** Place of the head in the design of a job that was sent before. */
export function sentStartPoint({ around }: Pick<Job, 'around'>): StartPoint | undefined {
  const [, x, y] = /^G92 X([-\d.]+)Y([-\d.]+)$/m.exec(around?.head ?? '') ?? []
  return x === undefined ? undefined : { x: Number(x), y: Number(y) }
}

/** Place of one of the nine points of a job's box, which are counted by rows from the top left. */
export function startPointOf(
  { left = 0, top = 0, width, height }: { left?: number; top?: number; width: number; height: number },
  id: number,
): StartPoint {
  const at = (start: number, size: number, step: number) => toFixedNumber(start + (size / 2) * step, 3)
  return { x: at(left, width, id % 3), y: at(top, height, Math.floor(id / 3)) }
}

/** Number of the point of its box on which the head stood when a job was sent. */
export function sentStartPointId(job: Pick<Job, 'around' | 'box'>): number | undefined {
  const sent = sentStartPoint(job)
  const ids = [...Array(START_POINTS).keys()]
  return sent && ids.find((id) => isEqual(startPointOf(job.box, id), sent))
}

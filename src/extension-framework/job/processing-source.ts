import { BREAK_POINT_MODE } from '@/common/enums'
import {
  defaultJobParams,
  fillBitmapDefaults,
  fillVectorDefaults,
  normalizeElementValues,
  type ElementParams,
} from './values'

/** The description of one job, as the job generator reads it. */
export class ProcessingSource {
  head = ''
  tail = ''
  params = defaultJobParams()
  elements: ElementParams[] = []
  /** Filled shapes that become pictures: [{id: document}]. */
  readonly svgBody: Record<string, string>[] = []
  kerfData: { id: string; kerfDistance: number }[] = []
  breakPointData: ElementParams[] = []

  addElement(element: ElementParams): void {
    this.elements.push(element)
  }

  /** Adds a copy, complete and in the job's units. */
  updateElementData(element: ElementParams, isBitmap: boolean, converts = true): void {
    const record = { ...element }
    if (isBitmap) fillBitmapDefaults(record)
    else fillVectorDefaults(record)
    if (converts) normalizeElementValues(record)
    this.elements.push(record)
  }

  addFillSvg(svg: string, key: string): void {
    this.svgBody.push({ [key]: svg })
  }

  addKerfElement(id: string, kerfDistance: number): void {
    this.kerfData.push({ id, kerfDistance })
  }

  addBreakPointElement(id: string, element: ElementParams): void {
    const { breakPointMode, breakPointCount, breakPointDistance, breakPointSize, breakPointPower } = element
    const common = { tabSize: breakPointSize, tabPower: breakPointPower }
    if (breakPointMode === BREAK_POINT_MODE.COUNT)
      this.breakPointData.push({ id, tabType: 'TabNum', tabNumber: breakPointCount, ...common })
    else if (breakPointMode === BREAK_POINT_MODE.DISTANCE)
      this.breakPointData.push({ id, tabType: 'TabDist', tabDist: breakPointDistance, ...common })
  }

  /** The filled shapes stay: a framing may come between. */
  clearElementData(): void {
    this.elements = []
    this.kerfData = []
    this.breakPointData = []
  }

  filterElementData(ids: string[]): void {
    this.elements = this.elements.filter(({ id }) => !ids.includes(id))
  }

  updateGcodeHead(head: string): void {
    this.head = head
  }

  updateGcodeTail(tail: string): void {
    this.tail = tail
  }

  prefixGCodeHead(text: string): void {
    this.head = text + this.head
  }

  updateProcessParams(fields: Record<string, any>): void {
    Object.assign(this.params, fields)
  }

  toJSON() {
    const { head, tail, params, elements } = this
    return { head, tail, params, elements }
  }
}

import type { Display } from '../scene/display/display'
import type { DisplayJSON } from '../scene/display/types'
import {
  BatchCreator,
  copiesAt,
  type BatchParams,
  type BatchType,
  type Motif,
  type MotifPlace,
} from '../scene/json/batch-creator'
import { CONTAINER_TYPE } from './constants'
import { CanvasSvgExport } from './svg-export'

/** Arrays of copies, tried out on the page before they take the place of their source. */
export class CanvasBatch extends CanvasSvgExport {
  private readonly batchCreate = new BatchCreator()
  private sources = new Map<Display, boolean>()
  private preview: Display[] = []

  batchCreateOnTemp(type: BatchType, params: BatchParams): void {
    const records = this.exportSelectedJSON({ texture: true })
    if (!this.sources.size) for (const source of this.selected) this.sources.set(source, source.visible)
    for (const record of records) {
      const source = [...this.sources.keys()].find(({ id }) => id === record.id)
      record.visible = (source && this.sources.get(source)) ?? record.visible
    }
    const area = this.transformer.worldGroupBounds.getRectangle()
    for (const source of this.sources.keys()) source.visible = false
    this.dropPreview()
    for (const group of this.batchCreate.create(type, records, area, params))
      this.preview.push(...this.addDisplayToContainerByJSON(group, false, true, CONTAINER_TYPE.TEMP_LAYER))
  }

  private dropPreview(): void {
    for (const display of this.preview) display.destroy({ children: true })
    this.preview = []
  }

  finishBatchCreate(cancel = true, asGroup = false) {
    const { matrixResult, descriptionResult } = this.batchCreate
    let res: DisplayJSON[] = []
    if (cancel) for (const [source, visible] of this.sources) source.visible = visible
    else if (this.preview.length) {
      const copies = this.preview
      this.preview = []
      this.addDisplaysToLayer(copies, { autoSelected: false })
      const tag = asGroup ? this.createGroupByZOrder(copies) : ''
      this.refreshDisplayListZOrder()
      this.refreshDisplaysAttr(copies)
      const sources = [...this.sources.keys()]
      for (const [source, visible] of this.sources) source.visible = visible
      res = this.getMultiDisplayJSON(copies)
      this.executeSelect(copies, tag ? [tag] : [])
      this.removeElements(sources)
      this.recordOperationLog(...copies)
    }
    this.dropPreview()
    this.sources.clear()
    return { res, matrixResult, descriptionResult }
  }

  /** The selection, to be put onto other places. */
  get motif(): Motif | undefined {
    if (!this.selected.length) return undefined
    return { ...this.transformer.worldGroupBoundsCenter, records: this.exportSelectedJSON({ texture: true }) }
  }

  /**
   * A copy for each place, in one step; for copies that lie there for a moment only there is none. Answers what takes
   * them away.
   */
  placeMotif(motif: Motif, places: readonly MotifPlace[], isLasting = true): () => void {
    const added = copiesAt(motif, places).flatMap((records) => this.addDisplayToContainerByJSON(records))
    if (added.length && isLasting) this.recordOperationLog(...added)
    return () => {
      const left = added.filter(({ destroyed }) => !destroyed)
      if (left.length) this.removeElements(left, isLasting)
    }
  }
}

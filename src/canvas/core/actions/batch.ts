import type { Display } from '../../scene/display/display'
import type { DisplayJSON } from '../../scene/display/types'
import { BatchCreator, type BatchParams, type BatchType } from '../../scene/json/batch-creator'
import { CONTAINER_TYPE } from '../constants'
import type { CanvasParts } from '../parts'
import { stackAsGroup } from './groups'

/** An array of copies, tried out on the page before it takes the place of its source. */
export class BatchTrial {
  private readonly creator = new BatchCreator()
  /** Copied displays, with whether each was visible before. */
  private readonly sources = new Map<Display, boolean>()
  private preview: Display[] = []

  constructor(private readonly canvas: CanvasParts) {}

  show(type: BatchType, params: BatchParams): void {
    const records = this.canvas.page.toJSON('selected', { texture: true })
    if (!this.sources.size)
      for (const source of this.canvas.selection.displays) this.sources.set(source, source.visible)
    for (const record of records) {
      const source = [...this.sources.keys()].find(({ id }) => id === record.id)
      record.visible = (source && this.sources.get(source)) ?? record.visible
    }
    const area = this.canvas.transformer.worldGroupBounds.getRectangle()
    for (const source of this.sources.keys()) source.visible = false
    this.dropPreview()
    for (const group of this.creator.create(type, records, area, params))
      this.preview.push(...this.canvas.page.addRecords(group, { container: CONTAINER_TYPE.TEMP_LAYER }))
  }

  private dropPreview(): void {
    for (const display of this.preview) display.destroy({ children: true })
    this.preview = []
  }

  finish(cancel = true, asGroup = false) {
    const { matrixResult, descriptionResult } = this.creator
    let res: DisplayJSON[] = []
    if (cancel) for (const [source, visible] of this.sources) source.visible = visible
    else if (this.preview.length) {
      const copies = this.preview
      this.preview = []
      this.canvas.page.add(copies, { autoSelected: false })
      const tag = asGroup ? stackAsGroup(this.canvas, copies) : ''
      this.canvas.page.renumber()
      this.canvas.page.refresh(copies)
      const sources = [...this.sources.keys()]
      for (const [source, visible] of this.sources) source.visible = visible
      res = this.canvas.page.toJSON(copies)
      this.canvas.selection.set(copies, tag ? [tag] : [])
      this.canvas.page.remove(sources)
      this.canvas.history.record(...copies)
    }
    this.dropPreview()
    this.sources.clear()
    return { res, matrixResult, descriptionResult }
  }
}

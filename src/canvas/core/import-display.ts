/*
 * Brings displays onto the canvas, from stored records or from files read by a named loader, and
 * hands back their JSON or ids. `importDisplayJSON` adds records to a container, then records and
 * selects what is valid. `loadResToViewport` flattens a loaded tree, adds its displays to the
 * layer, groups and selects them, and then gives way to `placeSelectedToViewport`. That method
 * sizes and places whatever the transformer has selected, so selecting has to come before placing.
 */
import { alignOffset, fitSize, type FitSizeOptions } from '@/geometry'
import type { Display } from '../scene/display/display'
import { splitInvalidForImport } from '../scene/display/groups'
import { collectDescendants, reparentKeepTransform } from '../scene/display/tree'
import { DISPLAY_TYPE, type DisplayAttributes, type DisplayJSON } from '../scene/display/types'
import { RESOURCE_LOADERS } from '../scene/import/loaders'
import { createDisplay } from '../scene/json/factory'
import { CONTAINER_TYPE, TRANSFORMER_EVENT, type ContainerType } from './constants'
import { CanvasPathOps } from './path-ops'

/**
 * Left out, these mean: ids are kept, group tags are renewed, a step is recorded and the displays
 * are selected.
 */
export interface ImportOptions {
  createNewID?: boolean
  createNewGroupTag?: boolean
  needRecord?: boolean
  autoSelected?: boolean
  groupTags?: string[]
  ignoreUpdateZOrder?: boolean
  container?: ContainerType
  returnType?: 'json' | 'id'
}

type Offset = number | 'left' | 'right' | 'center'

export interface PlacementOptions {
  width?: number
  height?: number
  fitSize?: FitSizeOptions
  /** Shrinks what is larger than the work area. */
  fitToViewPort?: boolean
  /**
   * Share of the work area that may be filled, 1 if left out; read only together with
   * `fitToViewPort`.
   */
  fitViewportRatio?: number
  offsetX?: Offset
  offsetY?: Offset
  needRecord?: boolean
  /**
   * Awaited before anything is put on the page; if it throws, the load stops there.
   */
  beforePlace?(about: { lossFonts: string[]; leftOut: string[] }): unknown
  resourceOrigin?: string
}

/** A drawing or a picture, loaded as displays below one root. */
export interface LoadedResource {
  root: Display | undefined
  lossFonts?: string[]
  /** Kinds of things in the file that cannot be taken in. */
  leftOut?: string[]
}
export type ResourceLoader = (options: any) => Promise<LoadedResource>

/** Takes displays in, from records and from files. */
export class CanvasImport extends CanvasPathOps {
  /** By name; the canvas's owner may bring others along. */
  readonly loaders = new Map<string, ResourceLoader>(Object.entries(RESOURCE_LOADERS))

  importDisplayJSON(records: readonly DisplayJSON[], options: ImportOptions = {}): DisplayJSON[] | string[] {
    if (!Array.isArray(records) || !records.length) return []
    const { createNewID = false, createNewGroupTag = true, needRecord = true, autoSelected = true } = options
    const { container = CONTAINER_TYPE.VIEWPORT, groupTags = [], ignoreUpdateZOrder = false } = options
    // Taken before the import, so that the difference afterwards gives the new groups: with a and
    // b before and a, b and c after, only c is selected.
    const before = new Set(Object.keys(this.groupMap))
    const { validDisplays } = splitInvalidForImport(
      this.addDisplayToContainerByJSON(
        records,
        createNewID,
        createNewGroupTag,
        container,
        groupTags,
        ignoreUpdateZOrder,
      ),
    )
    if (needRecord) this.recordOperationLog(...validDisplays)
    if (autoSelected)
      this.executeSelect(
        validDisplays,
        Object.keys(this.groupMap).filter((tag) => !before.has(tag)),
      )
    return options.returnType === 'id' ? validDisplays.map(({ id }) => id) : this.getMultiDisplayJSON(validDisplays)
  }

  /** The page as it is now is where undoing ends. */
  updateInitLog(): void {
    // `false` keeps the entry off the undo stack: it becomes `initOperation`, and the steps
    // already there stay.
    this.recordOperationLogWithProps(this.getInteractiveElements(), {}, false)
  }

  async loadResToViewport(
    loader: string,
    options: Record<string, any>,
    placement: PlacementOptions = {},
  ): Promise<DisplayJSON[]> {
    this.finishCurMode()
    // An unknown name gives `undefined` here and ends in the same error as a loader without a
    // root.
    const loaded = await this.loaders.get(loader)?.(options)
    const { root, lossFonts = [], leftOut = [] } = loaded ?? { root: undefined }
    if (!root) throw new Error(`load res error, loader name: ${loader}.`)
    const leaves =
      root.type === DISPLAY_TYPE.BITMAP
        ? [root]
        : (collectDescendants(root, (node) => node.isInteractive()) as Display[])
    const { validDisplays } = splitInvalidForImport(leaves)
    if (!validDisplays.length) {
      this.clearSelected()
      return []
    }
    await placement.beforePlace?.({ lossFonts, leftOut })
    // What was drawn in groups lies flat on the page, where it was.
    this.viewport.tempLayer.addChild(root)
    // The root joins the layer first, so that its own transform and those of its groups count in
    // the place each display keeps.
    for (const display of validDisplays)
      reparentKeepTransform(display, this.viewport.tempLayer, { insertNear: false, clearEmpty: false })
    // Destroys the emptied tree only after the displays have moved out, as children go with it; a
    // root that is itself a display stays.
    if (!validDisplays.includes(root)) root.destroy({ children: true })
    const { resourceOrigin } = placement
    this.addDisplaysToLayer(validDisplays, {
      autoSelected: false,
      beforeActions: resourceOrigin ? [{ action: (display: Display) => display.parseJSON({ resourceOrigin }) }] : [],
    })
    for (const layerTag of new Set(validDisplays.map((display) => display.layerTag))) this.showLayer(layerTag)
    // A single display gets no group, and the empty tag then selects none.
    const tag = validDisplays.length > 1 ? this.createGroupByZOrder(validDisplays, this.curMaxZOrder) : ''
    this.refreshDisplayListZOrder()
    this.executeSelect(validDisplays, tag ? [tag] : [])
    // The placement is spread last, so its sizes win over those of the loader's options.
    this.placeSelectedToViewport({ width: options.width, height: options.height, ...placement })
    return this.getMultiDisplayJSON(validDisplays)
  }

  addTextToViewport(placement: PlacementOptions, text: DisplayAttributes): void {
    this.finishCurMode()
    const display = createDisplay(DISPLAY_TYPE.TEXT) as Display
    this.addToDisplayLayer(display, { beforeActions: [{ action: () => display.parseJSON(text) }] })
    this.placeSelectedToViewport(placement)
  }

  /** Gives the selection a size and a place on the work area. */
  placeSelectedToViewport(options: PlacementOptions): void {
    const { transformer, viewport } = this
    const box = transformer.worldGroupBounds.getRectangle()
    // One given side yields the other: a box of 200 by 100 has the ratio 2, so a width of 50 alone
    // gives a height of 25. A side of 0 counts as not given.
    const ratio = box.width / box.height
    let { width, height } = options
    if (options.fitSize)
      ({ width, height } = fitSize({ width: width ?? box.width, height: height ?? box.height }, options.fitSize))
    if (!width && !height) ({ width, height } = box)
    else if (!height) height = width! / ratio
    else if (!width) width = height * ratio
    const { worldWidth, worldHeight } = viewport
    if (options.fitToViewPort) {
      const share = options.fitViewportRatio ?? 1
      // The 1 keeps small things from growing. With a work area of 1000 by 800 and a share of 0.5,
      // a size of 1000 by 400 gives min(0.5, 1, 1) and becomes 500 by 200.
      const shrink = Math.min((worldWidth * share) / width!, (worldHeight * share) / height!, 1)
      width! *= shrink
      height! *= shrink
    }
    if (width !== box.width || height !== box.height) {
      if (width! >= height!) transformer.updateGroupSize(width, undefined, true)
      else transformer.updateGroupSize(undefined, height, true)
    }
    // Numbers are taken as they are, names are worked out from length and span, and a missing
    // offset is 0.
    const place = (offset: Offset | undefined, length: number, span: number) =>
      typeof offset === 'string' ? alignOffset(offset, length, span) : (offset ?? 0)
    transformer.updateGroupPosition(
      place(options.offsetX, worldWidth, width!),
      place(options.offsetY, worldHeight, height!),
    )
    // The listener for this event writes the step, so without it the placing is not recorded here.
    if (options.needRecord ?? true) transformer.emit(TRANSFORMER_EVENT.TRANSFORM_COMMIT as never)
    this.tellSelection()
  }
}

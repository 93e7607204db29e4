import { ref, shallowRef } from 'vue'
import { isEqual } from 'es-toolkit'
import { updateDisplayConfig, updateDisplayObjectsAttributes } from '@/canvas/core/actions/attributes'
import { EDIT_MODE, SUB_EDIT_MODE } from '@/canvas/core/constants'
import type { LayerMap } from '@/canvas/core/z-order'
import type { DisplayJSON } from '@/canvas/scene/display/types'
import { PanelStates } from './panel-states'

/** A layer in the panel, the topmost first. */
export interface LayerTreeNode {
  /** Its colour. */
  key: string
  label: string
  order: number
  visible: boolean
}

export interface SelectionInfo {
  selectedJSON?: DisplayJSON[]
  /** Groups count once. */
  selectedLength?: number
  groupJSON?: Record<string, any>
  bitmapMask?: string
  isGroup?: boolean
  enableCombine?: boolean
}

export const TextSelectType = { empty: 'empty', piece: 'piece', all: 'all' } as const
export type TextSelectType = keyof typeof TextSelectType

/** What the panels see of the selection and of the layers, and what they do with them. */
export class SelectionLayers extends PanelStates {
  readonly selection = shallowRef<SelectionInfo>({})
  readonly bridgeTreeDataRef = shallowRef<LayerTreeNode[]>([])
  readonly isMultiSelect = ref(false)
  readonly onElementRotate = ref(false)

  // Selection

  upDataSelectEle(info: SelectionInfo = {}): void {
    this.selection.value = info
  }

  get selectJSON(): DisplayJSON[] {
    return this.selection.value.selectedJSON ?? []
  }
  get selectIds(): string[] {
    return this.selectJSON.map(({ id }) => id)
  }
  get selectLength(): number {
    return this.selection.value.selectedLength || this.selectJSON.length
  }
  get groupJSON(): Record<string, any> | undefined {
    return this.selection.value.groupJSON
  }
  get getSelectedDisplay() {
    return { num: this.selectLength, data: this.selectJSON }
  }

  get isMultiSelectMode(): boolean {
    return this.isMultiSelect.value
  }
  set isMultiSelectMode(isOn: boolean) {
    this.isMultiSelect.value = isOn
    if (this.currentCanvas) this.currentCanvas.selection.isMulti = isOn
  }

  /** How much of an edited text is selected. */
  textEditorSelectType(): TextSelectType {
    const { curSubEditMode } = this.currentCanvas?.modes ?? {}
    if (curSubEditMode?.name !== SUB_EDIT_MODE.TEXT_EDIT) return TextSelectType.empty
    const { start = 0, end = 0 } = curSubEditMode.curPlugin?.selection ?? {}
    if (start === end) return TextSelectType.empty
    const { length = 0 } = this.selectJSON[0]?.text ?? ''
    return start === 0 && end === length ? TextSelectType.all : TextSelectType.piece
  }

  /** Opens the selected path, or begins a new one. */
  enterVecEditor(isPen = false): void {
    const canvas = this.requireCanvas()
    const [display] = canvas.selection.displays
    if (isPen) return canvas.modes.updateEditMode(EDIT_MODE.PEN)
    if (!display) throw new Error('must select a display object to enter vector editor')
    canvas.modes.updateSubEditMode(SUB_EDIT_MODE.VECTOR_EDITOR, { display: display.id })
  }

  // Layers

  get bridgeTreeData(): LayerTreeNode[] {
    return this.bridgeTreeDataRef.value
  }
  set bridgeTreeData(nodes: LayerTreeNode[]) {
    if (!isEqual(nodes, this.bridgeTreeData)) this.bridgeTreeDataRef.value = nodes
  }

  handleLayerRecord(): void {
    const layers = Object.entries(this.currentCanvas?.elements.layers ?? {})
    this.bridgeTreeData = layers
      .map(([key, { name, order, visible }]) => ({ key, label: name, order, visible }))
      .sort((a, b) => b.order - a.order)
  }

  getLayerOrder(): string[] {
    const layers = this.currentCanvas?.elements.layers ?? {}
    return Object.keys(layers).sort((a, b) => layers[a].order - layers[b].order)
  }

  moveEleToLayer(key: string): void {
    const attributes = { layerTag: key, layerColor: key }
    updateDisplayObjectsAttributes(this.requireCanvas(), attributes, { displayObjectsQuery: 'selected' })
    this.handleLayerRecord()
  }

  /** Puts a layer into a place that is counted from the bottom. */
  orderLayer(key: string, order: number): void {
    const nodes = this.bridgeTreeData.filter((node) => node.key !== key)
    nodes.splice(
      nodes.length + 1 - order,
      0,
      this.bridgeTreeData.find((node) => node.key === key)!,
    )
    const orderData: LayerMap = {}
    nodes.forEach(({ key: layer, label, visible }, i) => {
      orderData[layer] = { name: label, order: nodes.length - i, visible }
    })
    this.changeLayers({ orderData })
  }

  renameLayer(key: string, name: string): void {
    this.changeLayers({ layerTag: key, name })
  }

  hideShowLayer(key: string, visible: boolean): void {
    const members = this.currentCanvas?.elements.find().filter(({ layerTag }) => layerTag === key) ?? []
    const change = { layerAttributes: { layerTag: key, visible } }
    updateDisplayObjectsAttributes(this.requireCanvas(), change, { displayObjectsQuery: members })
    this.handleLayerRecord()
  }

  private changeLayers(layerAttributes: { layerTag?: string; name?: string; orderData?: LayerMap }): void {
    updateDisplayObjectsAttributes(this.requireCanvas(), { layerAttributes }, { displayObjectsQuery: [] })
    this.handleLayerRecord()
  }

  /** New elements go to this layer. */
  currentLayerUpdate(key: string): void {
    updateDisplayConfig(this.requireCanvas(), { layerColor: key, layerTag: key, updateCanvasDisplay: false })
  }

  currentLayerChildKeys(key: string): string[] {
    return this.exportCanvasJSON(false).flatMap(({ id, layerColor }) => (layerColor === key ? id : []))
  }
}

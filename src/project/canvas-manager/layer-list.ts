/*
 * Mirrors the open page's layers in a list for the panels and hands changes on to the canvas. The
 * canvas's layer map stays the source: a new order, name, visibility or membership is written
 * there, and follow() then reads the map back into the list. Layers changed in any other way show
 * up here once follow() is called.
 */
import { isEqual } from 'es-toolkit'
import { shallowRef } from 'vue'
import { updateDisplayConfig, updateDisplayObjectsAttributes } from '@/canvas/core/actions/attributes'
import type { LayerMap } from '@/canvas/core/z-order'
import type { PageList } from './pages'

/** A layer in the panel, the topmost first. */
export interface LayerTreeNode {
  /** Its colour. */
  key: string
  label: string
  order: number
  visible: boolean
}

/** The layers of the open page, as the panels show and change them. */
export class LayerList {
  private readonly listRef = shallowRef<LayerTreeNode[]>([])

  constructor(private readonly pages: PageList) {}

  get list(): LayerTreeNode[] {
    return this.listRef.value
  }

  /** The page's layers may have changed. */
  follow(): void {
    const layers = Object.entries(this.pages.canvas?.elements.layers ?? {})
    const nodes = layers
      .map(([key, { name, order, visible }]) => ({ key, label: name, order, visible }))
      .sort((a, b) => b.order - a.order)
    // The ref is shallow, so watchers hear only of a new array. An equal result keeps the old one
    // and leaves them undisturbed.
    if (!isEqual(nodes, this.list)) this.listRef.value = nodes
  }

  /** Their colours, the lowest first. */
  order(): string[] {
    const layers = this.pages.canvas?.elements.layers ?? {}
    return Object.keys(layers).sort((a, b) => layers[a].order - layers[b].order)
  }

  moveSelected(key: string): void {
    // Both fields take the same key, because show() finds a layer's elements by layerTag and
    // elementsOf() by layerColor.
    const attributes = { layerTag: key, layerColor: key }
    updateDisplayObjectsAttributes(this.pages.requireCanvas(), attributes, { displayObjectsQuery: 'selected' })
    this.follow()
  }

  /** Puts a layer into a place that is counted from the bottom. */
  sort(key: string, order: number): void {
    const nodes = this.list.filter((node) => node.key !== key)
    // The list runs from the top, the order from the bottom. With A, B, C from the top, sort(C, 3)
    // leaves A, B and inserts at 2 + 1 - 3 = 0; the numbers then become C 3, A 2, B 1. The key
    // must be in the list.
    nodes.splice(
      nodes.length + 1 - order,
      0,
      this.list.find((node) => node.key === key)!,
    )
    const orderData: LayerMap = {}
    nodes.forEach(({ key: layer, label, visible }, i) => {
      orderData[layer] = { name: label, order: nodes.length - i, visible }
    })
    this.change({ orderData })
  }

  rename(key: string, name: string): void {
    this.change({ layerTag: key, name })
  }

  show(key: string, visible: boolean): void {
    const members = this.pages.canvas?.elements.find().filter(({ layerTag }) => layerTag === key) ?? []
    const change = { layerAttributes: { layerTag: key, visible } }
    updateDisplayObjectsAttributes(this.pages.requireCanvas(), change, { displayObjectsQuery: members })
    this.follow()
  }

  private change(layerAttributes: { layerTag?: string; name?: string; orderData?: LayerMap }): void {
    // The empty query names no elements: the change concerns the layer entries.
    updateDisplayObjectsAttributes(this.pages.requireCanvas(), { layerAttributes }, { displayObjectsQuery: [] })
    this.follow()
  }

  /** New elements go to this layer. */
  choose(key: string): void {
    updateDisplayConfig(this.pages.requireCanvas(), { layerColor: key, layerTag: key, updateCanvasDisplay: false })
  }

  elementsOf(key: string): string[] {
    return this.pages.records().flatMap(({ id, layerColor }) => (layerColor === key ? id : []))
  }
}

import type { Container } from 'pixi.js'
import { getMatrixRelativeTo } from '@/geometry'
import { sceneChildren } from '../../renderer'
import { GlobalCanvasConfig } from '../config'
import { Display } from './display'

/** The nodes that pass the test, without those below them. Without a test: the nodes without children. */
export function collectDescendants(node: Container, test?: (node: Container) => boolean): Container[] {
  if (test?.(node)) return [node]
  const children = sceneChildren(node)
  if (children.length > 0) return children.flatMap((child) => collectDescendants(child, test))
  return test ? [] : [node]
}

export const collectInteractiveDescendants = (node: Container): Container[] =>
  collectDescendants(node, (child) => child.isInteractive())

/** The node itself or the nearest one above it that is, or satisfies, the target. */
export function findAncestor(
  node: Container | null | undefined,
  target: Container | ((node: Container) => boolean),
): Container | undefined {
  const isTarget = typeof target === 'function' ? target : (candidate: Container) => candidate === target
  for (let at = node; at; at = at.parent) if (isTarget(at)) return at
  return undefined
}

export const isDescendantOf = (ancestor: Container, node: Container | null | undefined): boolean =>
  !!node && node !== ancestor && findAncestor(node, ancestor) === ancestor

/** Puts displays into the place of another one. */
export function replaceInParent(display: Container, replacement: Container | Container[]): void {
  const { parent } = display
  if (!parent) return
  const index = parent.getChildIndex(display)
  parent.removeChild(display)
  ;[replacement].flat().forEach((child, i) => parent.addChildAt(child, index + i))
}

const NO_ELEMENTS = ['GRID', 'BACKDROP', 'SELECTOR']

/** What pointers can meet in a container. */
export const getInteractiveElements = (container: Container): Container[] =>
  sceneChildren(container)
    .filter((child) => !NO_ELEMENTS.includes(child.label))
    .flatMap(collectInteractiveDescendants)

export const applyGlobalEnableFill = (display: Display): void =>
  display.parseJSON({ enableFill: GlobalCanvasConfig.getInstance().enableFill })

/** A container of elements that has lost the last one; the canvas's own layers are none. */
const isLeftOver = (container: Container): boolean => container instanceof Display && container.children.length === 0

/** Destroys a display, and the groups that it leaves empty. */
export function destroyWithEmptyAncestors(display: Container): void {
  const { parent } = display
  display.destroy({ children: true })
  if (parent && isLeftOver(parent)) destroyWithEmptyAncestors(parent)
}

export interface ReparentOptions {
  /** The display stays where it is seen. */
  keepTransform?: boolean
  /** Puts it right above the group that held it. */
  insertNear?: boolean
  /** Destroys the groups that it leaves empty. */
  clearEmpty?: boolean
}

export function reparentKeepTransform(
  display: Display,
  container: Container,
  { keepTransform = true, insertNear = true, clearEmpty = true }: ReparentOptions = {},
): void {
  const { parent } = display
  if (parent === container) return
  if (parent && keepTransform) {
    display.setFromMatrix(getMatrixRelativeTo(display, container))
    display.transformCommit?.()
  }
  display.removeFromParent()
  for (let node = parent; node && node !== container;) {
    const above: Container | null = node.parent
    if (above === container && insertNear) container.addChildAt(display, container.getChildIndex(node) + 1)
    if (clearEmpty && isLeftOver(node)) node.destroy()
    node = above
  }
  if (!display.parent) container.addChild(display)
}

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

const collectInteractiveDescendants = (node: Container): Container[] =>
  collectDescendants(node, (child) => child.isInteractive())

/** The node itself or the nearest one above it that is, or satisfies, the target. */
function findAncestor(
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

/** Elements of a container that pointers can meet. */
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

/**
 * Takes displays out of a tree that belongs to nothing, and destroys the rest of it. They stay where they are seen. All
 * of a group leave it at once: one by one they would take the longer, the more there are.
 */
export function takeFromTree(root: Container, displays: readonly Display[]): void {
  for (const display of displays) {
    display.setFromMatrix(display.getGlobalTransform())
    display.transformCommit?.()
  }
  const groups = new Set(displays.map(({ parent }) => parent))
  const detached = [...groups].flatMap((group) => group?.removeChildren() ?? [])
  const taken = new Set<Container>(displays)
  for (const node of [root, ...detached]) if (!taken.has(node)) node.destroy({ children: true })
}

/** Moves a display right above the group that holds it, where it stays where it is seen. Groups left empty go. */
export function reparentKeepTransform(display: Display, container: Container): void {
  const { parent } = display
  if (parent === container) return
  if (parent) {
    display.setFromMatrix(getMatrixRelativeTo(display, container))
    display.transformCommit?.()
  }
  display.removeFromParent()
  for (let node = parent; node && node !== container;) {
    const above: Container | null = node.parent
    if (above === container) container.addChildAt(display, container.getChildIndex(node) + 1)
    if (isLeftOver(node)) node.destroy()
    node = above
  }
  if (!display.parent) container.addChild(display)
}

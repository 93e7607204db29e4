import type { Container } from 'pixi.js'
import { Display } from './display'
import { GraphicsDisplay } from './graphics'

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

export const getMaskObject = (display: Container): Display | undefined =>
  display.mask instanceof Display ? display.mask : undefined

/** The areas of a mask count, whether they show or not. */
function keepAreas(mask: Display, isKept: boolean): void {
  if (mask instanceof GraphicsDisplay) mask.keepArea(isKept)
  for (const part of mask.displays) keepAreas(part, isKept)
}

export function setDisplayMask(display: Container, mask: Display): void {
  if (getMaskObject(display) === mask) return
  clearDisplayMask(display)
  keepAreas(mask, true)
  display.mask = mask
}

/** Answers whether there was a mask. One that lies within the display leaves it. */
export function clearDisplayMask(display: Container): boolean {
  const mask = getMaskObject(display)
  if (!mask) return false
  display.mask = null
  keepAreas(mask, false)
  if (isDescendantOf(display, mask)) mask.removeFromParent()
  return true
}

import type { Container } from 'pixi.js'
import { Display } from './display'
import { GraphicsDisplay } from './graphics'
import { isDescendantOf } from './tree'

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

import { expect } from 'vitest'
import { compareLines, comparePicture } from '../machines/motion/compare'
import { drawShapes, paintPicture, setParameters } from './editor'
import type { Machine } from './harness'
import { readBed } from './ink'
import type { Page } from 'playwright-core'

type Rect = [x: number, y: number, width: number, height: number]
const LINE: Rect = [15, 20, 30, 20]
export const FILL: Rect = [65, 20, 20, 20]
const PHOTO: Rect = [15, 60, 12, 8]
/** Around all of the drawing. */
export const WHOLE: Rect = [15, 20, 70, 48]
export const outlineOf = ([x, y, w, h]: Rect) => [x, y, x + w, y, x + w, y + h, x, y + h, x, y]

/** A line for the blue beam, a filled shape for the infrared one, and a photo. */
export async function drawForTwoLights(page: Page) {
  const at = ([x, y, width, height]: Rect) => ({ x, y, width, height })
  await drawShapes(
    page,
    { id: 'line', ...at(LINE) },
    { id: 'fill', ...at(FILL), isFill: true },
    { id: 'photo', ...at(PHOTO), type: 'BITMAP', base64: await paintPicture(page, 120, 80, '#666') },
  )
  await setParameters(page, 'line', { power: 50, speed: 100 })
  await setParameters(page, 'fill', { power: 40, speed: 400, processingLightSource: 'red' })
  await setParameters(page, 'photo', { powerMinMaxRange: [1, 60] })
}

/** What was drawn lies there where it was drawn, and nothing else around it. */
export async function compareBed(machine: Machine) {
  const bed = await readBed(machine)
  const box = { left: 100, top: 150, right: 500, bottom: 450 }
  expect(compareLines({ box, cells: bed.read(box) }, [outlineOf(LINE)])).toEqual({ stray: 0, missing: 0 })
  for (const [x, y, width, height] of [FILL, PHOTO]) {
    const isInside = (px: number, py: number) => px > x && px < x + width && py > y && py < y + height
    const around = { left: x - 5, top: y - 5, right: x + width + 5, bottom: y + height + 5 }
    expect(comparePicture(bed, around, (px, py) => (isInside(px, py) ? 255 : 0))).toBeLessThan(0.01)
  }
}

/** How far from its place, in millimetres, the photo under the design shows the burnt line. */
export const missOnPhoto = (page: Page) =>
  page.evaluate(([x, y, width, height]) => {
    const sprite = dCanvasManager.pages.canvas!.viewport.bgLayer.sprite!
    const picture = sprite.texture.source.resource
    const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
    context.drawImage(picture, 0, 0)
    const pixels = picture.width / sprite.width
    const left = sprite.x - sprite.width / 2
    const top = sprite.y - sprite!.height / 2
    const margin = 5
    const columns = Math.round((width + 2 * margin) * pixels)
    const rows = Math.round((height + 2 * margin) * pixels)
    const { data } = context.getImageData((x - left - margin) * pixels, (y - top - margin) * pixels, columns, rows)
    let least = [Infinity, Infinity]
    let most = least.map((value) => -value)
    for (let i = 0; i < columns * rows; i++) {
      if (data[4 * i] > 150) continue
      const place = [(i % columns) + 0.5, Math.floor(i / columns) + 0.5].map((pixel) => pixel / pixels - margin)
      least = least.map((value, axis) => Math.min(value, place[axis]))
      most = most.map((value, axis) => Math.max(value, place[axis]))
    }
    return Math.max(...least.map(Math.abs), Math.abs(most[0] - width), Math.abs(most[1] - height))
  }, LINE)

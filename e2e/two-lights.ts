import { expect } from 'vitest'
import { compareLines, comparePicture } from '../machines/motion/compare'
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
export const drawForTwoLights = (page: Page) =>
  page.evaluate(
    async (places) => {
      const { dCanvasManager, DE } = globalThis as any
      const at = (id: string) => {
        const [x, y, width, height] = places[id]
        return { id, x, y, width, height, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
      }
      const photo = Object.assign(document.createElement('canvas'), { width: 120, height: 80 })
      const pen = photo.getContext('2d')!
      pen.fillStyle = '#666'
      pen.fillRect(0, 0, 120, 80)
      dCanvasManager.currentCanvas.importDisplayJSON([
        { ...at('line'), type: 'RECT' },
        { ...at('fill'), type: 'RECT', isFill: true },
        { ...at('photo'), type: 'BITMAP', base64: photo.toDataURL() },
      ])
      const values: Record<string, object> = {
        line: { power: 50, speed: 100 },
        fill: { power: 40, speed: 400, processingLightSource: 'red' },
        photo: { powerMinMaxRange: [1, 60] },
      }
      const { editor } = DE.deviceManager.machine.host
      for (const [id, fields] of Object.entries(values)) {
        dCanvasManager.selectSpecDisplays([id])
        while (DE.deviceManager.dataSource.elements[0]?.id !== id) await new Promise((go) => setTimeout(go, 20))
        for (const [name, value] of Object.entries(fields)) editor.changeElements(name, value)
      }
      dCanvasManager.currentCanvas.clearSelected()
    },
    { line: LINE, fill: FILL, photo: PHOTO } as Record<string, Rect>,
  )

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
    const { sprite } = (globalThis as any).dCanvasManager.currentCanvas.viewport.bgLayer
    const picture = sprite.texture.source.resource
    const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
    context.drawImage(picture, 0, 0)
    const pixels = picture.width / sprite.width
    const left = sprite.x - sprite.width / 2
    const top = sprite.y - sprite.height / 2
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

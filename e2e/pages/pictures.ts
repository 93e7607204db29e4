import { sleep } from '@/common/timing'
import { updateDisplayObjectsAttributes } from '@/canvas/core/actions/attributes'
import { importRecords } from '@/canvas/core/actions/import'
import { loadResToViewport, type ResourceKind } from '@/canvas/core/actions/insert'
import { removeAsStep } from '@/canvas/core/actions/remove'
import { translateSelected } from '@/canvas/core/actions/transform'
import { DCanvas } from '@/canvas/core/d-canvas'
import { getCanvasData } from '@/canvas/core/export/job-data'
import { getDisplaysShot } from '@/canvas/core/export/shots'
import { getSelectedData } from '@/canvas/core/selection-report'
import { resizeSelected } from '@/canvas/core/transformer/place-selected'
import { readPixels } from '@/canvas/renderer'
import type { BitmapDisplay } from '@/canvas/scene/display/bitmap'
import type { DisplayAttributes, DisplayJSON } from '@/canvas/scene/display/types'
import { createCanvas, drawImageOnCanvas } from '@/canvas/scene/image/convert'
import { createDisplay } from '@/canvas/scene/json/factory'
import { editSelectedMask, registerMaskEditing } from '@/canvas/tools/mask'

const host = document.createElement('div')
host.style.cssText = 'width: 800px; height: 600px'
document.body.append(host)

const canvas = new DCanvas({
  appConfig: { width: 800, height: 600, backgroundColor: 0xe3e4e4 },
  viewportConfig: { worldWidth: 400, worldHeight: 300 },
  displayConfig: { layerTag: '#000000', layerColor: '#000000' },
})
host.append(canvas.view)
canvas.app.followSize(host)
canvas.app.start()
registerMaskEditing(canvas)
Object.assign(window, { canvas })

/** Puts a file on the page and answers its records. */
export async function load(kind: ResourceKind, source: string, width?: number): Promise<DisplayJSON[]> {
  const records = await loadResToViewport(canvas, kind, { source, width }, { offsetX: 'center', offsetY: 'center' })
  canvas.selection.clear()
  return records
}

/** Imports a drawing as it is: type, colour, place and size of what comes of it. */
export async function importSVG(source: string, parseColor = true): Promise<string[]> {
  if (canvas.elements.find().length) canvas.page.remove('all')
  const round = (value: number) => Math.round(value * 10) / 10 + 0
  const records = await loadResToViewport(canvas, 'svg', { source, parseColor }, { offsetX: 0, offsetY: 0 })
  return records.map(({ id, type, layerColor }) => {
    const { x, y, width, height } = canvas.viewport.boundsInWorld(canvas.page.resolve([id]))
    return `${type} ${layerColor} ${[x, y, width, height].map(round).join(' ')}`
  })
}

export const change = (record: DisplayAttributes): void =>
  updateDisplayObjectsAttributes(canvas, record, { displayObjectsQuery: 'all' })

/** Red and blue halves, the lower right quarter transparent. */
function testPicture(width: number, height: number): HTMLCanvasElement {
  const picture = createCanvas(width, height)
  const context = picture.getContext('2d')!
  context.fillStyle = '#f00'
  context.fillRect(0, 0, width / 2, height)
  context.fillStyle = '#00f'
  context.fillRect(width / 2, 0, width / 2, height / 2)
  return picture
}

const bitmap = () => canvas.elements.find()[0] as BitmapDisplay

export async function start(width: number, height: number, record: DisplayAttributes = {}): Promise<void> {
  if (canvas.elements.find().length) canvas.page.remove('all')
  canvas.history.stack.clear()
  await load('bitmap', testPicture(width, height).toDataURL(), 200)
  if (Object.keys(record).length) change(record)
}

/** What the machine gets: the place, the size in pixels, and the colours at some shares of width and height. */
export async function job(...points: [number, number][]) {
  const [{ x, y, width, height, imgData, oWidth, oHeight }] = await getCanvasData(canvas)
  const colors = points.map(([right, down]) => {
    const at = 4 * (Math.floor(right * oWidth!) + oWidth! * Math.floor(down * oHeight!))
    return [...imgData!.slice(at, at + 4)].join()
  })
  return { place: [x, y, width, height], size: [oWidth, oHeight], colors }
}

const comparable = ({ localSkew: _skew, ...record }: DisplayJSON) =>
  JSON.stringify(record, (_key, value) => (typeof value === 'number' ? Number(value.toFixed(5)) + 0 : value))

/** Takes the picture away and back, and through a record: answers what each left of it. */
export async function reviveBitmap(): Promise<string[]> {
  const before = comparable(bitmap().toJSON(canvas.viewport, { texture: true }))
  const records = canvas.page.toJSON('all', { texture: true })
  const states: string[] = []
  const look = async (name: string) => {
    await bitmap()?.loaded
    const now = bitmap() && comparable(bitmap().toJSON(canvas.viewport, { texture: true }))
    states.push(`${name}: ${now === before ? 'same' : (now ?? 'none')}`)
  }
  removeAsStep(canvas, 'all')
  await look('removed')
  canvas.history.undo()
  await look('undone')
  canvas.history.redo()
  await look('redone')
  importRecords(canvas, records, { createNewGroupTag: false })
  await look('imported')
  return states
}

export const hits = (...points: [number, number][]): boolean[] => points.map(([x, y]) => bitmap().hitTest({ x, y }))

/** The picture is adjusted in all its pixels, and shown. */
async function untilWhole(): Promise<void> {
  while (!bitmap().view.picture!.isFinished) await sleep(1)
}

/** Milliseconds of script for each move of a slider, and for the whole picture afterwards. */
export async function timeSlider(values: DisplayAttributes[]): Promise<{ moves: number[]; whole: number }> {
  const time = async (run: () => unknown) => {
    const begin = performance.now()
    await run()
    return performance.now() - begin
  }
  const moves: number[] = []
  for (const value of values) moves.push(await time(() => bitmap().parseJSON(value)))
  // For so long people look at what they have done.
  await sleep(250)
  return { moves, whole: await time(untilWhole) }
}

/** Colours at some shares of width and height, as they are shown once a slider rests, and as they will be burnt. */
export async function restSlider(value: DisplayAttributes, ...points: [number, number][]) {
  const picture = bitmap()
  picture.parseJSON(value)
  await untilWhole()
  const region = canvas.viewport.boundsInWorld(canvas.page.resolve([picture.id]))
  const shown = readPixels(canvas.app.renderer, picture, { region })
  const burnt = drawImageOnCanvas(picture.finishPicture()!)
  const pixels = [shown, burnt.getContext('2d')!.getImageData(0, 0, burnt.width, burnt.height)]
  return pixels.map(({ data, width, height }) =>
    points.map(([right, down]) => {
      const at = 4 * (Math.floor(right * width) + width * Math.floor(down * height))
      return [...data.slice(at, at + 4)].join()
    }),
  )
}

/** The pictures of the page in one: the size of a millimetre, and colours at some shares of width and height. */
export function shot(...points: [number, number][]) {
  const { canvas: picture, width, height } = getDisplaysShot(canvas, canvas.elements.find())!
  const context = picture.getContext('2d')!
  const colors = points.map(([right, down]) => {
    const x = Math.floor(right * picture.width)
    const y = Math.floor(down * picture.height)
    return [...context.getImageData(x, y, 1, 1).data].join()
  })
  return { scale: [picture.width / width, picture.height / height], colors }
}

// Masks

/** A shape on the page, selected together with the picture. */
export function addShape(type: 'CIRCLE' | 'RECT', x: number, y: number, size: number): void {
  const shape = createDisplay(type, { x, y, width: size, height: size, isFill: false } as never)!
  shape.setSize(size, size)
  canvas.page.add([shape], { autoSelected: false })
  canvas.history.record(shape)
  canvas.selection.set(canvas.elements.find())
}

export const editMask = (): void => editSelectedMask(canvas)
export const finishMask = (): void => void canvas.modes.updateSubEditMode(null)

export function undo(): string {
  canvas.history.undo()
  return pageState()
}

export function moveMask(x: number, y: number): void {
  canvas.selection.set([canvas.selection.targets()[1]])
  translateSelected(canvas, { x, y })
}

export function scaleMask(width: number): void {
  canvas.selection.set([canvas.selection.targets()[1]])
  resizeSelected(canvas, { width })
  canvas.transformer.commitGroup()
}

/** Colours of what is edited, at places in millimetres. */
export function editedColors(...points: [number, number][]): string[] {
  const region = { x: 0, y: 0, width: 400, height: 300 }
  const { data } = readPixels(canvas.app.renderer, canvas.viewport.tempLayer, { region })
  return points.map(([x, y]) => [...data.slice(4 * (x + 400 * y)).slice(0, 4)].join())
}

/** What is edited, and each element of the page with the box of what shows of it. */
export function pageState(): string {
  const { curSubEditModeName } = canvas.modes
  const round = (value: number) => Math.round(value)
  const elements = canvas.elements.find().map((display) => {
    const { x, y, width, height } = canvas.viewport.boundsInWorld(canvas.page.resolve([display.id]))
    return `${display.type} ${[x, y, width, height].map(round).join(' ')}`
  })
  return [getSelectedData(canvas).bitmapMask || curSubEditModeName || '-', ...elements].join(', ')
}

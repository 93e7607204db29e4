import { sleep } from '@lathmere/common'
import { readPicture, type App } from '@lathmere/framework'
import { heightOnPhoto, straightenPhoto } from '../camera'
import { headOver } from '../close-up'
import { HEAD } from '../config'
import type { Hw2 } from '../info'
import { CLOSE_UP } from '../markers'
import { cornersOf, STEP, type Tiles } from './tiles'

const FOLDER = 'camera/batch-fill'
/** Milliseconds until the head stands still. */
const SETTLING_MS = 500

/** Files, row by row; the name is empty where a picture could not be kept. */
export type CloseUps = readonly (readonly string[])[]

/** The head photographs a part of the bed, and goes home, also when the signal ends it. */
export async function takeCloseUps(
  machine: Hw2,
  tiles: Tiles,
  onNext: (progress: string) => void,
  signal: AbortSignal,
): Promise<CloseUps> {
  const { app } = machine
  const driver = machine.driver!
  const grid = await driver.cameraFile('local_calib.json')
  const height = heightOnPhoto(app.editor.page)
  const places = cornersOf(tiles).flatMap((row, r) => row.map((corner, c) => ({ ...corner, r, c })))
  const closeUps = cornersOf(tiles).map((row) => row.map(() => ''))
  let keeping: Promise<unknown> = Promise.resolve()
  async function keep(photo: Blob, r: number, c: number) {
    const file = `${FOLDER}/${r}-${c}.jpg`
    await app.files.write(file, photo)
    closeUps[r][c] = await straightenPhoto(app, app.files.getPath(file), grid, height, true)
  }
  try {
    await driver.shine('bright')
    for (const [i, { x, y, r, c }] of places.entries()) {
      signal.throwIfAborted()
      onNext(`${i + 1}/${places.length}`)
      await driver.driveHead(headOver({ x: x + CLOSE_UP.width / 2, y: y + CLOSE_UP.height / 2 }), HEAD.fastFeed)
      await sleep(SETTLING_MS)
      const photo = await driver.photo('head')
      // Meanwhile the head drives on.
      keeping = keeping.then(() => keep(photo, r, c)).catch((error) => app.log.warn('a close-up is missing', error))
    }
  } finally {
    for (const rest of [driver.driveHome(), driver.shine('usual')])
      Promise.resolve(rest).catch((error) => app.log.warn('after the close-ups', error))
  }
  await keeping
  return closeUps
}

/** Joins all close-ups into one large picture. Answers its path. */
export async function stitchCloseUps({ kit, files }: App, closeUps: CloseUps, ratio: number): Promise<string> {
  const path = files.getPath(`${FOLDER}/full.jpeg`)
  const { code, msg } = await kit.qcmHandle('FullImageSync', {
    string_image_path: closeUps.map((row) => row.join(',')).join(';'),
    string_save_path: path,
    step_arr: `${STEP.x},${STEP.y}`,
    ratio,
  })
  if (code !== 0) throw new Error(msg ?? 'the close-ups were not joined')
  return path
}

/** Pixels for a millimetre, and those that a picture can have at most on one side. */
const SHARPNESS = 10
const LARGEST = 4096

/** Draws the close-ups as they lie under the design. Where they overlap the last is seen, or the first. */
export async function drawCloseUps(
  { files }: App,
  closeUps: CloseUps,
  { width, height }: Tiles,
  { isReversed = false, sharpness = SHARPNESS } = {},
): Promise<HTMLCanvasElement> {
  const scale = Math.min(sharpness, LARGEST / Math.max(width, height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(width * scale)
  canvas.height = Math.round(height * scale)
  const context = canvas.getContext('2d')!
  context.scale(scale, scale)
  const pictures = closeUps.flatMap((row, r) => row.map((file, c) => ({ file, x: c * STEP.x, y: r * STEP.y })))
  if (isReversed) pictures.reverse()
  for (const { file, x, y } of pictures)
    if (file) context.drawImage(await readPicture(await files.readBlob(file)), x, y, CLOSE_UP.width, CLOSE_UP.height)
  return canvas
}

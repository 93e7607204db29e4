import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterAll, expect, it } from 'vitest'
import { CLOSE_UP_LENS } from '@/common/camera-lens'
import { correctBedPhoto } from '../../host/kit/cameras/correct'
import { measureSpot } from '../../host/kit/cameras/light-spot'
import type { LoadName } from './bed'
import { HwMachine } from './hw-machine'
import { HwPhotos } from './photos'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-hw-'))
afterAll(() => rmSync(folder, { recursive: true }))

/** A place on a tag. */
const MARK = { x: 165, y: 60 }

function lay(load: LoadName, top: number) {
  const machine = new HwMachine({ model: 'HW2' })
  machine.lay(load)
  machine.top = top
  machine.light = 255
  for (let y = MARK.y * 1000 - 700; y < MARK.y * 1000 + 700; y += 100)
    machine.picture.of('beam').burnLine(MARK.x * 1000 - 700, y, MARK.x * 1000 + 700, y, 1000)
  return { machine, photos: new HwPhotos(machine) }
}

/** Middle of what is darkest, in pixels. */
async function darkest(file: string) {
  const { data, info } = await sharp(file)
    .flatten({ background: '#fff' })
    .greyscale()
    .extractChannel(0)
    .raw()
    .toBuffer({ resolveWithObject: true })
  const middle = { x: 0, y: 0, count: 0 }
  data.forEach((shade, i) => {
    if (shade > 40) return
    middle.x += (i % info.width) + 0.5
    middle.y += Math.floor(i / info.width) + 0.5
    middle.count++
  })
  return { x: middle.x / middle.count, y: middle.y / middle.count }
}

it.each([
  ['sheet', 3],
  ['sheet', -40],
  ['tags', 18],
] as const)('shows marks where they are, from afar and near: %s, %d mm high', async (load, thickness) => {
  const { machine, photos } = lay(load, thickness)
  const photo = join(folder, 'photo.jpg')
  const target = join(folder, 'corrected.png')
  const correct = (name: string, size: { width: number; height: number }, view = {}) =>
    correctBedPhoto({ photo, target, grid: photos.files[name], thickness, size, ...view })

  writeFileSync(photo, await photos.takeOverview())
  await correct('global_calib.json', { width: 2440, height: 1220 })
  const seen = await darkest(target)
  expect(Math.hypot(seen.x / 4 - MARK.x, seen.y / 4 - MARK.y)).toBeLessThan(0.3)

  machine.moveHead(30, 35)
  writeFileSync(photo, await photos.takeCloseUp())
  await correct('local_calib.json', { width: 2800, height: 2000 }, { cellPixels: 200, lens: CLOSE_UP_LENS })
  const near = await darkest(target)
  // The view begins 55 mm right of the head and 30 mm above it.
  expect(Math.hypot(near.x / 20 + 85 - MARK.x, near.y / 20 + 5 - MARK.y)).toBeLessThan(0.2)
})

it.each([
  ['sheet', 8, 148],
  ['sheet', -35, 148],
  ['cylinder', 20, 132],
] as const)('lets the height be read off its infrared light: %s, %d mm', async (load, top, y) => {
  const { machine, photos } = lay(load, top)
  machine.light = 0
  const measure = async () =>
    measureSpot({
      photo: await photos.takeOverview(),
      spots: photos.files['global_ir.txt'],
      grid: photos.files['global_calib.json'],
    })
  expect(await measure()).toBeUndefined()
  machine.infrared.bed = true
  const { z, y: place } = (await measure())!
  expect(Math.abs(z - machine.heightAt({ x: 310, y }))).toBeLessThan(0.3)
  expect(Math.abs(place! - y)).toBeLessThan(0.5)
})

it('lets an older head read its height off a close-up', async () => {
  const machine = new HwMachine({ model: 'HW2', serialNumber: 'KVQJ3010010001' })
  machine.lay('tags')
  const photos = new HwPhotos(machine)
  machine.top = 14
  machine.light = 0
  machine.infrared.head = true
  // The camera looks 55 mm beside the laser and 30 above it.
  machine.moveHead(MARK.x - 55, MARK.y + 30)
  const photo = await photos.takeCloseUp()
  const [spots, grid] = ['local_ir.txt', 'local_calib.json'].map((name) => photos.files[name])
  expect((await measureSpot({ photo, spots, grid, isCloseUp: true }))!.z).toBeCloseTo(14, 0)
  expect(machine.probe()).toBeUndefined()
})

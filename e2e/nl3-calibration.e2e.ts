/*
 * Calibrates an NL3 twice, first the phone's camera and then a newly exchanged laser, and checks
 * each time that the result lies where it should. Both tests share one app, and the second goes on
 * in the editor that the first has opened, so it cannot run alone. Taps lead through the guides
 * while press plays the person at the machine. A photo is judged by readPhoto, the burnt shape by
 * readBed and compareLines.
 */
import { expect, test } from 'vitest'
import type { Nl3Form } from '@/exts/NL3/catalogues'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('NL3', 10)
const { tap, tapSheet, told, press, machine, shot } = road

test('a phone camera is calibrated before its first photo, which then lies under the design', async () => {
  const { page } = road.app
  await road.openEditor()
  // The same two taps are used twice: the first time they end in the proposal to calibrate,
  // afterwards in a photo.
  const takePhoto = async () => {
    await page.getByRole('navigation').getByRole('button', { name: 'Camera' }).tap()
    await page.locator('.action-sheet').getByRole('button', { name: 'Camera' }).tap()
  }
  await takePhoto()
  await shot('camera-proposal')
  await tap('Calibrate')
  await page.waitForURL(/secondary-calibration/)
  await tap('Start')
  await page.getByRole('button', { name: 'Next', exact: true }).last().tap()
  await page.getByText('The material is in place', { exact: true }).tap()
  await shot('camera-burn')
  await page.getByRole('button', { name: 'Next', exact: true }).last().tap()
  // The start button counts only once the job has arrived, so ready is waited for before pressing.
  await machine('state').toBe('ready')
  await tap('OK')
  await press({ action: 'start' })
  await page.getByText('The pattern is finished', { exact: true }).tap()
  await machine('state').toBe('idle')
  await page.getByRole('button', { name: 'Next', exact: true }).last().tap()
  await page.getByText("I've watched the guide", { exact: true }).tap()
  await shot('camera-film')
  await page.getByRole('button', { name: 'Start', exact: true }).last().tap()
  await told('Camera calibrated')
  await page.waitForURL(/#\/editor/)
  await takePhoto()
  await tap('Got it')
  // Until the photo is shown there may be no picture for readPhoto to read.
  await page.waitForFunction(() => DE.deviceManager.machine!.app.editor.isPhotoShown)
  await shot('camera-photo')
  // Where the photo shows free material, its height is measured.
  await page.waitForFunction(() => {
    const { focalLen }: Nl3Form = DE.deviceManager.machine!.app.editor.page.form
    return focalLen === 30
  })
  // The function itself is sent to the page, so it may use only its argument and the page's
  // globals. The mark has to be darker than the bare spot 10 mm beside it.
  const markOnPhoto = await page.evaluate(readPhoto, [50, 250])
  expect(markOnPhoto).toBeLessThan(await page.evaluate(readPhoto, [60, 250]))
})

test('a laser that is new and sits askew burns where the design lies once it is calibrated', async () => {
  const { page } = road.app
  // The machine is changed before the job is sent, since it is starting the job that brings up the
  // question about calibrating.
  await press({ action: 'besideX', value: 1 })
  await press({ action: 'exchange' })
  await road.draw([120, 100, 30, 20])
  await tap('Process')
  await tapSheet('Process')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  await tap('Start')
  await told('Calibrate the head?')
  await shot('question')
  await tap('Calibrate')
  await shot('notice')
  await tap('Got it, start')
  await shot('materials')
  await tap('Ready, next')
  await shot('paper')
  // Set before the tap that measures, so the first measurement fails and the guide has to offer
  // another.
  await press({ action: 'measuring', value: 'tooLow' })
  // Inside this test the name hides Node's own process.
  const process = () => page.getByRole('button', { name: 'Process', exact: true }).last().tap()
  await process()
  await told('The material is too far from the head. Raise it and measure again.')
  await shot('typing')
  await press({ action: 'measuring', value: 'works' })
  await press({ action: 'thickness', value: 0.5 })
  await tap('Measure automatically')
  await tap('Confirm')
  await makeMark('paper')
  await tap('They overlap, next')
  await shot('wood')
  // The wood is thicker than the paper's 0.5, and the height has to be changed before it is
  // measured for the second mark.
  await press({ action: 'thickness', value: 3 })
  await process()
  await makeMark('wood')
  await tap('They overlap, finish')
  await told('Calibration complete')
  await shot('done')
  await tap('Done')

  await shot('back')
  // The button may carry either name after the calibration.
  await tap(/^(Check again|Start)$/)
  await machine('state').toBe('ready')
  await press({ action: 'start' })
  await told('Job complete')
  // 110 to 160 mm across and 90 to 130 mm down: 10 mm around the square on each side, where a burn
  // that is off by a little shows as stray.
  const box = { left: 1100, top: 900, right: 1600, bottom: 1300 }
  const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  expect(compareLines(burnt, [[120, 100, 150, 100, 150, 120, 120, 120, 120, 100]])).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

/** Makes a mark, from the button until the red cross is over it. */
async function makeMark(name: string) {
  await machine('state').toBe('ready')
  await shot(`${name}-button`)
  await press({ action: 'start' })
  await told('Move the head until the red cross meets the burnt cross.')
  // The head moves only after the page has asked for it, so the move belongs to this mark and not
  // to the burning before.
  await press({ action: 'move', x: 41, y: 40 })
  await shot(`${name}-finding`)
}

/** How bright the photo under the design is at a place in millimetres. */
const readPhoto = ([x, y]: number[]) => {
  const { sprite } = dCanvasManager.pages.canvas!.viewport.bgLayer
  const picture = sprite!.texture.source.resource
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!
  context.drawImage(picture, 0, 0)
  // Pixels for each millimetre: a picture 1200 pixels wide on a sprite of 300 mm gives 4. The
  // width serves for both directions, so the photo has to be scaled evenly.
  const pixels = picture.width / sprite!.width
  // The sprite's position is taken as its middle, so half its size leads to the corner from which
  // the pixels count.
  const left = sprite!.x - sprite!.width / 2
  const top = sprite!.y - sprite!.height / 2
  // The first of the four values is red, from 0 for dark to 255 for bright, which is enough to
  // compare two spots.
  return context.getImageData((x - left) * pixels, (y - top) * pixels, 1, 1).data[0]
}

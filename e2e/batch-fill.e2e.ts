import { expect, test } from 'vitest'
import { TAGS } from '../machines/hw/bed'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('HW2', 5, 'pad')
const { tap, tapOnPage, told, press, machine, shot, draw } = road

const HEIGHT = 9
const [FIRST, ...OTHERS] = TAGS
/** Beside the middle of the first tag, so that a wrong turn is seen (mm). */
const DESIGN = [FIRST[0] - 18, FIRST[1] - 10, 16, 8]

/** The design on a tag that lies as this one. */
function outlineOn([x, y, turn]: (typeof TAGS)[number]): number[] {
  const [sin, cos] = [Math.sin((turn * Math.PI) / 180), Math.cos((turn * Math.PI) / 180)]
  const [left, top] = [DESIGN[0] - FIRST[0], DESIGN[1] - FIRST[1]]
  const [right, bottom] = [left + DESIGN[2], top + DESIGN[3]]
  const corners = [left, top, right, top, right, bottom, left, bottom, left, top]
  return corners.map((_, i) => {
    const [dx, dy] = [corners[i - (i % 2)], corners[i - (i % 2) + 1]]
    return i % 2 ? y + dx * sin + dy * cos : x + dx * cos - dy * sin
  })
}

const evaluate = (script: string) => road.app.page.evaluate(script)
/** The head takes its time. */
const PATIENCE = { timeout: 100_000 }
const count = () =>
  expect.poll(() => evaluate('dCanvasManager.currentCanvas.getInteractiveElements().length'), PATIENCE)

async function openFill() {
  await evaluate('dCanvasManager.selectSpecDisplays(["shape"])')
  await tap('Batch fill')
}

/** The frame around the first tag is right as it is. */
async function fill() {
  await tap('Select area')
  await told('Bring the frame around one of the pieces.')
  await shot('frame')
  await tap('Fill')
  await told('Taking photos')
}

async function filled() {
  await count().toBe(TAGS.length)
  await told('The close-up photos overlap at their edges.')
}

test('one design comes onto all like pieces, found here or in the cloud, and is burnt there', async () => {
  const { page } = road.app
  await press({ action: 'load', value: 'tags' })
  await press({ action: 'top', value: HEIGHT })
  await road.openEditor()
  await told('Refreshed')
  await evaluate(`DE.deviceManager.machine.host.editor.changePage('thickness', ${HEIGHT})`)
  await tap('Take close-up photo')
  await told('Tap the spot on the canvas that the camera should take close up.')
  await tapOnPage(FIRST[0], FIRST[1])
  await expect.poll(() => page.getByRole('button', { name: 'Take close-up photo' }).isEnabled()).toBe(true)
  await draw(DESIGN)

  await openFill()
  await shot('panel')
  await tap('Use the local model')
  await fill()
  await page.getByText(/^Taking close-up photos: +3\//).waitFor()
  await shot('photographing')
  await tap('Cancel')
  await machine('position').toEqual({ x: 0, y: 0 })
  await count().toBe(1)
  expect(await page.getByText('No matching objects found').count()).toBe(0)

  await expect.poll(() => page.getByRole('button', { name: 'Select area' }).isEnabled()).toBe(true)
  await tap('Use the cloud model')
  await tap('Select area')
  const form = page.frameLocator('#passport-modal-iframe')
  await form.getByLabel('E-mail').fill('ada@example.com')
  await form.getByLabel('Password').fill('correct horse')
  await form.getByLabel('Password').press('Enter')
  await told('Bring the frame around one of the pieces.')
  await tap('Fill')
  await filled()
  await shot('by-cloud')
  await tap('Undo')
  await count().toBe(1)

  await openFill()
  await tap('Use the local model')
  await fill()
  await filled()
  await shot('filled')
  await tap('Process')
  await road.sendJob()
  await press({ action: 'start' })
  await told('Job complete')
  const box = { left: 1000, top: 100, right: 5500, bottom: 2300 }
  const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
  expect(compareLines(burnt, [FIRST, ...OTHERS].map(outlineOn), 1)).toEqual({ stray: 0, missing: 0 })
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
}, 600_000)

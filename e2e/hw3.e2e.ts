import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('HW3', 5, 'pad')
const { tap, tapOnPage, told, press, machine, shot, draw } = road

/** On one of the tags that lie there (mm). */
const TAG = { x: 245, y: 75 }
const HEIGHT = 9

const isFree = (name: string) => expect.poll(() => road.app.page.getByRole('button', { name }).isEnabled()).toBe(true)

test(
  'what the head measures and sees is where the overview shows it, and so is the job',
  { timeout: 180_000 },
  async () => {
    const { app } = road
    await press({ action: 'load', value: 'tags' })
    await press({ action: 'top', value: HEIGHT })
    await road.openEditor()
    await told('Refreshed')
    await tap('Precise measuring')
    await told('Tap the point on the canvas where the machine should measure.')
    await tapOnPage(TAG.x, TAG.y)
    await told('Measured')
    const thickness = () => app.page.evaluate('DE.deviceManager.machine.host.editor.pageValues.thickness')
    await expect.poll(thickness).toBe(HEIGHT)
    await isFree('Take close-up photo')
    await tap('Take close-up photo')
    await told('Tap the spot on the canvas that the camera should take close up.')
    await tapOnPage(TAG.x, TAG.y)
    await isFree('Take close-up photo')
    await shot('close-up')

    const [left, top, side] = [TAG.x - 8, TAG.y - 6, 12]
    await draw([left, top, side, side])
    await tap('Process')
    await road.sendJob()
    await press({ action: 'start' })
    await told('Job complete')
    await shot('finished')
    const box = { left: 2000, top: 400, right: 2900, bottom: 1100 }
    const burnt = { box, cells: (await readBed(app.machines[0])).read(box) }
    const [right, bottom] = [left + side, top + side]
    const outline = [left, top, right, top, right, bottom, left, bottom, left, top]
    expect(compareLines(burnt, [outline])).toEqual({ stray: 0, missing: 0 })
    await machine('complaints').toEqual([])
    expect(app.errors).toEqual([])
  },
)

import { describe, expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { drawShapes, setParameters } from './editor'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const LINE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 60 20" width="60mm" height="20mm">
  <path d="M0 10h60" fill="none" stroke="black"/></svg>`

/** Runs in the page. */
const insert = async (svg: string) => {
  const file = new File([svg], 'line.svg', { type: 'image/svg+xml' })
  const [{ id }] = await dCanvasManager.insert.file(file)
  dCanvasManager.pages.canvas?.selection.setIds([id])
}

describe.each(['phone', 'pad'] as const)('on a %s', (usual) => {
  describe('with a rotary attachment', () => {
    const road = machineRoad('VR1', 5, usual)
    const { tap, tapSheet, told, press, machine, shot, choose, type, closeSheet } = road

    test('a ring around what the chuck holds is framed and burnt', async () => {
      const { page } = road.app
      const parameters = page.locator('.element-container__summary')
      const setPower = async () => {
        await parameters.tap()
        await type('Power', '50')
        await (road.screen === 'phone' ? closeSheet() : tap('Parameters'))
      }
      await road.openEditor()
      await tap('Settings')
      await choose('Mode', 'Laser cylinder')
      await choose('Rotary attachment', 'Chuck')
      await type('Diameter', '20')
      await closeSheet()

      await page.evaluate(insert, LINE)
      const [, x, y] = /X (\S+)\s*Y (\S+)/.exec(await page.getByText('60 × 0 mm').innerText())!.map(Number)
      await page.getByRole('tab', { name: 'Parameters' }).tap()
      await parameters.getByText('Not set yet').waitFor()
      await choose('Processing type', 'Engrave')
      await setPower()
      await page.touchscreen.tap(300, 400)
      await tap('Process')
      await tapSheet('Process')
      // The line is shown, with what can be done about it.
      await told('The selected lines have no area that could be filled. Choose “Score” for them.')
      await shot('refused')
      await choose('Processing type', 'Score')
      await setPower()
      await parameters.getByText('20 mm/s').waitFor()

      await tap('Process')
      await tapSheet('Framing')
      await machine('activity').toBe('framing')
      await tapSheet('Process')
      await road.sendJob()
      await press({ action: 'start' })
      await told('Job complete')
      const box = { left: 0, top: 0, right: 1150, bottom: 3770 }
      const burnt = { box, cells: (await readBed(road.app.machines[0])).read(box) }
      expect(compareLines(burnt, [[x, y, x + 60, y]])).toEqual({ stray: 0, missing: 0 })
      await machine('complaints').toEqual([])
      expect(road.app.errors).toEqual([])
    })
  })

  describe('with two machines', () => {
    const road = machineRoad('HW1', 5, usual, ['NL1'])
    const { tap, told, shot, choose, type, closeSheet, tapOnPage } = road

    test('no value outlives the range or the laser for which it was chosen', async () => {
      const { page } = road.app
      await road.openEditor()
      // Below the messages, which may come at any time.
      await drawShapes(page, { id: 'shape', x: 100, y: 180, width: 40, height: 40 })
      await setParameters(page, 'shape', { processingType: 'VECTOR_CUTTING' })
      // Beside the shape, which is selected.
      await tapOnPage(250, 250)
      await tap('Settings')
      await choose('Mode', 'Laser cylinder')
      await told('Not possible here: Cut. Set to Score instead.')
      await choose('Level', '2')
      await type('Diameter', '60')
      await type('Z offset', '30')
      await told('No longer possible. Please enter again: Diameter')
      await shot('cylinder')

      await choose('Mode', 'Laser flat (baseplate)')
      await tap(/^Material/)
      await tap(/^Basswood plywood/)
      await tap('Confirm')
      await type('Thickness', '22')
      await tap('Switch machine')
      await page.getByRole('dialog').getByRole('button', { name: 'NL1' }).tap()
      await page.getByRole('dialog', { name: 'Switch machine?' }).getByRole('button', { name: 'Switch machine' }).tap()
      await told('No longer possible. Please enter again: Thickness')
      await tap('Done')
      // The prisms take their part of the room away.
      await type('Thickness', '12')
      const thickness = page.getByRole('button', { name: 'Thickness 12', exact: true })
      await thickness.waitFor()
      await choose('Support under material', 'Triangular prisms')
      await thickness.waitFor({ state: 'detached' })
      await shot('prisms')
      await closeSheet()
      await tapOnPage(120, 200)
      await page.getByRole('tab', { name: 'Parameters' }).tap()
      // The cylinder only lent it another type. The laser before has four times the power.
      const parameters = page.locator('.element-container__summary')
      await parameters.getByText('7 mm/s').waitFor()
      // How it is processed is no step of the drawing: what is undone is the shape itself.
      await choose('Processing type', 'Engrave')
      await parameters.getByText('45 %').waitFor()
      await tap('Undo')
      await page.waitForFunction(() => !dCanvasManager.shownPages.elementIds().length)
      expect(road.app.errors).toEqual([])
    })
  })
})

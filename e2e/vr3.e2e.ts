import { expect, test } from 'vitest'
import { drawShapes } from './editor'
import { machineRoad } from './machine-road'
import { compareBed, drawForTwoLights, FILL, missOnPhoto, outlineOf, WHOLE } from './two-lights'

const road = machineRoad('VR3')
const { screen, tap, tapSheet, told, press, machine, shot } = road

test('a drawing for both light sources travels as one package, and is burnt where it lies', async () => {
  const { page } = road.app
  await road.openEditor()
  await drawForTwoLights(page)
  await shot('editor')

  await tap('Process')
  await tapSheet('Framing')
  await machine('outline').toEqual([outlineOf(WHOLE)])
  await page.evaluate(() => dCanvasManager.pages.canvas?.selection.setIds(['fill']))
  await machine('outline').toEqual([outlineOf(FILL)])
  await shot('framing')
  await drawShapes(page, { id: 'more', x: 115, y: 20, width: 10, height: 10 })
  await tap('Undo')
  await machine('outline').toEqual([outlineOf(WHOLE)])
  await tap('Redo')
  await machine('outline').toEqual([outlineOf([15, 20, 110, 48])])
  await tap('Undo')
  await machine('outline').toEqual([outlineOf(WHOLE)])
  await tapSheet('Process')
  await road.sendJob()
  await press({ action: 'speed', factor: 1e6 })
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  await tap('Save to machine')
  await page.locator('.common-input-pop').getByRole('button', { name: 'Confirm' }).tap()
  await told('File backup succeeded')
  await compareBed(road.app.machines[0])
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

test('the machine measures the material, and its photo lies under the design', { timeout: 60_000 }, async () => {
  const { page } = road.app
  await tap(screen === 'phone' ? 'Done' : 'Confirm')
  await page.waitForURL(/#\/editor/)
  await press({ action: 'thickness', value: 12 })
  if (screen === 'phone') await tap('Settings')
  await shot('form')
  const thickness = () => page.evaluate(() => DE.deviceManager.machine!.app.editor.page.form.thickness)
  const before = await thickness()
  await tap(/^Thickness/)
  // Until then a tap beside the sheet is the second half of a double one.
  await page.waitForTimeout(400)
  // Who looks at the number and taps beside its keys doesn't confirm it: the head would move.
  await page.touchscreen.tap(200, 20)
  await page.getByRole('textbox').waitFor({ state: 'detached' })
  expect(await thickness()).toBe(before)
  await tap('Auto measure')
  await page.getByRole('button', { name: 'Thickness 12' }).waitFor()
  await expect.poll(() => missOnPhoto(page), { timeout: 20_000 }).toBeLessThan(0.3)
  await shot('measured')
  await page.evaluate(() => DE.deviceManager.machine!.app.router.push('/device-setting'))
  await shot('settings')
  expect(road.app.errors).toEqual([])
})

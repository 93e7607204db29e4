import { expect, test } from 'vitest'
import { drawShapes } from './editor'
import { pressBack } from './harness'
import { machineRoad } from './machine-road'

const road = machineRoad('TK2', 20)
const { tap, press } = road

const power = () => expect.poll(() => road.app.page.evaluate(() => DE.deviceManager.currentPower))

test('what was tried with a weak laser is not burnt with a strong one', async () => {
  const { page } = road.app
  await press({ action: 'head', value: '5' })
  await road.openEditor()
  await drawShapes(page, { id: 'shape', x: 60, y: 60, width: 30, height: 30 })
  await page.evaluate(async () => {
    const { productID: code } = DE.deviceManager.machine!.model
    const tried = { deviceMode: { code }, laserPower: { code: 5 }, processingType: { code: 'VECTOR_ENGRAVING' } }
    const machineParas = [{ ...tried, id: 1, planType: 'official', power: 100, speed: 5 }]
    await DeApi.customMeterial.addMaterial(JSON.stringify([{ id: 7, name: 'Felt', isCustom: true, machineParas }]))
  })
  await tap('Settings')
  await tap(/^Material/)
  await page.getByRole('tab', { name: 'Customized' }).tap()
  await tap(/^Felt/)
  await tap('Confirm')
  await page.waitForURL(/#\/editor/)
  await road.closeSheet()
  await pressBack(page)
  await tap('Save')
  await page.getByRole('dialog').getByRole('button', { name: 'Save' }).last().tap()
  await page.waitForURL(/#\/main/)

  await press({ action: 'head', value: '40' })
  await press({ action: 'drop' })
  await power().toBe(40)
  await page.locator('.project-card').first().tap()
  await page.waitForURL(/#\/editor/)
  await tap('Process')
  await road.tapSheet('Process')
  await page.getByText('An object still has the default power (1%)').waitFor()
  expect(road.app.errors).toEqual([])
})

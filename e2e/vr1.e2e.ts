import { expect, test } from 'vitest'
import { setPageParameter } from './editor'
import { placeOf, stateOf, untilStarted } from './harness'
import { machineRoad } from './machine-road'
import { compareBed, drawForTwoLights, FILL, outlineOf, WHOLE } from './two-lights'

const road = machineRoad('VR1')
const { screen, tap, tapSheet, told, press, machine, untilReady, shot } = road

test('a drawing for both light sources is framed as it is selected, and burnt where it lies', async () => {
  const { page } = road.app
  await road.openEditor()
  await drawForTwoLights(page)

  await tap('Process')
  await tapSheet('Framing')
  await machine('outline').toEqual([outlineOf(WHOLE)])
  await page.evaluate(() => dCanvasManager.pages.canvas?.selection.setIds(['fill']))
  await machine('outline').toEqual([outlineOf(FILL)])
  await shot('framing')
  await tapSheet('Process')
  const sending = road.sendJob()
  // Nobody has looked for the reference position yet. Whoever closes the question sends nothing.
  await page.getByRole('button', { name: 'Focus', exact: true }).waitFor()
  await page.keyboard.press('Escape')
  await tap(screen === 'phone' ? 'Send to machine' : 'Start')
  await tap('Focus')
  await tap('Confirm')
  await sending
  await press({ action: 'start' })
  await told('Preheating the infrared laser')
  await shot('heating')
  await told('Processing')
  await tap('Pause')
  await told('Paused')

  await page.reload()
  await untilStarted(page)
  await page.waitForFunction(() => DE.deviceManager.deviceInfo?.status === 'PAUSE_PROCESS')
  await tap('Continue editing')
  // The page has taken up its job again.
  await page.getByRole('button', { name: 'Paused', exact: true }).waitFor()
  await shot('reloaded')
  await press({ action: 'start' })
  await press({ action: 'speed', factor: 1e6 })
  // Its page comes by itself.
  await told('Job complete')
  await shot('finished')
  await compareBed(road.app.machines[0])

  await press({ action: 'speed', factor: 5 })
  await tap('Process again')
  await tap(screen === 'phone' ? 'Send to machine' : 'Start')
  await untilReady()
  await press({ action: 'start' })
  await told('Processing')
  await tap('Cancel')
  await tap('Stop')
  await machine('state').toBe('idle')
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

test.runIf(screen === 'phone')(
  'the extender is lined up before its first job, and the head is brought into focus',
  async () => {
    const { page } = road.app
    await page.waitForURL(/#\/editor/)
    await tap('Settings')
    await setPageParameter(page, 'mode', 'LASER_EXTENDER')
    await tap('Calibrate now')
    const { middle } = await placeOf(page.getByRole('button', { name: 'Next' }))
    await page.mouse.dblclick(middle.x, middle.y)
    await told('Step 2: Fix loosely')
    await tap('Next')
    await machine('activity').toBe('framing')
    await shot('lining-up')
    await tap('Next')
    await told('Step 4: Done')
    await tap('Done')
    await page.waitForURL(/#\/editor/)
    await machine('activity').toBe(null)

    await tap(/^Thickness/)
    for (const key of ['5', 'Confirm']) await tap(key)
    await expect.poll(async () => (await stateOf(road.app.machines[0])).values['Head height']).toBe('87.6 mm')
    await page.getByRole('button', { name: 'Thickness 5' }).waitFor()
    expect(road.app.errors).toEqual([])
  },
)

import sharp from 'sharp'
import { expect, test } from 'vitest'
import { stateOf } from './harness'
import { machineRoad } from './machine-road'

const road = machineRoad('VR3', 60)
const { tap, press, machine, shot, told } = road

/** Where a cross lies in its grid, as someone reads it from the screen, in tenths of a millimetre. */
async function readCross(source: number): Promise<[x: string, y: string]> {
  const { page } = road.app
  const axes = page.locator('.pattern-grid').nth(source).locator('path').nth(10)
  const { x, y, width, height } = (await axes.boundingBox())!
  const { data, info } = await sharp(await page.screenshot({ clip: { x, y, width, height } }))
    .removeAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  const rows = new Float64Array(info.height)
  const columns = new Float64Array(info.width)
  for (let pixel = 0; pixel < data.length / 3; pixel++) {
    const darkness = Math.max(0, 150 - Math.max(...data.subarray(pixel * 3, pixel * 3 + 3)))
    rows[Math.floor(pixel / info.width)] += darkness
    columns[pixel % info.width] += darkness
  }
  const middle = (sums: Float64Array) => {
    const top = sums.indexOf(Math.max(...sums))
    const near = [-3, -2, -1, 0, 1, 2, 3].map((way) => [top + way, sums[top + way] ?? 0])
    const whole = near.reduce((sum, [, weight]) => sum + weight, 0)
    return ((near.reduce((sum, [place, weight]) => sum + place * weight, 0) / whole + 0.5) / sums.length) * 10 - 5
  }
  return [middle(columns).toFixed(1), (-middle(rows)).toFixed(1)]
}

test('both light sources burn where the design lies once they are lined up', async () => {
  const { page } = road.app
  await road.openEditor()
  await press({ action: 'thickness', value: 0.3 })
  await page.evaluate(() => DE.deviceManager.machine!.app.router.push('/device-setting'))
  await page.waitForURL(/device-setting/)
  // This row comes a moment later than the others, and moves those below it.
  await told('Hotspot password')
  await page.getByText('Device settings', { exact: true }).first().tap()
  await shot('settings')
  await tap('Start calibration')
  await shot('notice')
  await page.getByRole('dialog').getByRole('button', { name: 'Start calibration' }).tap()
  await shot('paper')
  await tap('Next')
  await told('Step 2/8')
  await shot('pattern')
  await tap('Next')
  await told('Engrave the calibration pattern first')
  await tap('Engrave')
  await machine('state').toBe('ready')
  await shot('waiting')
  await press({ action: 'start' })
  await told('Engrave')
  await tap('Next')
  await told('Step 3/8')
  await shot('photo')
  const crosses = [await readCross(0), await readCross(1)]
  for (const [source, name] of ['Blue laser', 'Fiber IR'].entries())
    for (const [axis, letter] of ['x', 'y'].entries()) {
      await tap(`${name} ${letter} 0`)
      await page.locator('.number-fields input').fill(crosses[source][axis])
      await page.keyboard.press('Enter')
      await page.locator('.number-fields').waitFor({ state: 'detached' })
    }
  await shot('entered')
  await tap('Next')
  await told('Step 4/8')
  await shot('spots')
  await tap('Not overlapped')
  for (const step of [5, 6, 7, 8]) {
    await told(`Step ${step}/8`)
    await shot(`align-${step}`)
    await tap(step < 8 ? 'Next' : 'Done')
  }
  await page.getByText('The calibration is completed.').waitFor()
  expect(road.app.errors).toEqual([])
})

test('whoever leaves the calibration while its head still travels never sees the beam', async () => {
  const { page, machines } = road.app
  const open = (path: string) => page.evaluate((to) => DE.deviceManager.machine!.app.router.push(to), path)
  await page.evaluate(async () => {
    const driver = DE.deviceManager.machine!.driver as any
    await driver.switchMode('P_AUTOFOCUS')
    await driver.moveHead({ z: 60, F: 5000 })
  })
  await press({ action: 'speed', factor: 1 })
  await open('/light-calibration')
  await tap('Next')
  await page.locator('.wizard header button').first().tap()
  await told('The machine is busy. Wait until it is done and try again.')
  await open('/personal-setting')
  await expect.poll(async () => (await stateOf(machines[0])).values['Head height']).toBe('8.3 mm')
  // It would come on half a second later.
  await page.waitForTimeout(1000)
  expect((await stateOf(machines[0])).lightPower).toBe(0)
  expect(road.app.errors).toEqual([])
})

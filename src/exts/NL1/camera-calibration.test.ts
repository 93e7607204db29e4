/*
 * Plays a camera's calibration through on a simulated flatbed: marks are burnt, the stored grid is
 * shifted, and the grid found from the marks is compared with the one built in. The kit's
 * functions are replaced by local ones, of which only the calibration does real work. The second
 * part checks how a print's place in pixels becomes millimetres.
 */
import axios from 'axios'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { CalibrationGrid } from '@/workers/algorithms/camera/mesh-correction'
import { startFlatbedDevice } from '../../../machines/flatbed/flatbed-device'
import { calibrateCamera } from '../../../host/kit/cameras/correct'
import { createTestPage } from '../test-page'
import { model } from '.'

// Of those that run here, only this one knows blobs.
axios.defaults.adapter = 'fetch'

const nodesOf = (grid: string): CalibrationGrid => JSON.parse(grid).points
/** How far the grids are apart at their worst node, in pixels. */
function distance(one: string, other: string): number {
  const others = nodesOf(other)
  const apart = nodesOf(one).flatMap((row, y) =>
    row.map((node, x) => Math.hypot(node.x - others[y][x].x, node.y - others[y][x].y)),
  )
  // The largest distance counts, so one bad node is enough to fail.
  return Math.max(...apart)
}

test('a camera that was pushed finds its grid again by marks on the bed, and where a print lies', async () => {
  const testPage = await createTestPage()
  onTestFinished(testPage.close)
  const simulated = await startFlatbedDevice({ model: 'NL1', address: `${testPage.block}.2`, timeFactor: Infinity })
  testPage.atEnd(() => simulated.close())
  const { machine: device } = simulated
  device.lay('sheet')
  const apply_second_calib = async (photo: string, grid: string) => {
    const newFilePath = `${photo}.png`
    return { newFilePath, points: await calibrateCamera(photo, newFilePath, grid) }
  }
  // Read anew at each call of printCutJson, so that assigning it later changes what is found.
  let print = { angle: 2, cx: 800, cy: 600 }
  const printCutJson = async () => ({ code: 0, outputJson: JSON.stringify(print) })
  const correct_NL1 = async (photo: string) => photo
  const { machine } = testPage.create(model, { kit: { apply_second_calib, correct_NL1, printCutJson } })
  await testPage.attach(machine, await testPage.lineTo(device.address))
  const driver = machine.driver!

  await driver.burnCameraMarks()
  // The program that was sent waits for the button; the marks are there only once it has finished.
  device.pressStart()
  await vi.waitFor(() => expect(machine.info.status).toBe('FINISH_PROCESS'), 20_000)

  const { grid: built } = await driver.photo({})
  // Stretches and shifts the grid: a node at 1000, 500 goes to 1016, 491.
  const pushed = JSON.stringify({
    ...JSON.parse(built),
    points: nodesOf(built).map((row) => row.map(({ x, y }) => ({ x: x * 1.004 + 12, y: y - 9 }))),
  })
  // Kept before the search, because findCameraMarks starts from the grid that comes with the
  // photo.
  await driver.keepGrid(pushed)
  const { grid, picture } = await driver.findCameraMarks()
  expect(picture).toMatch(/\.png$/)
  await driver.keepGrid(grid)
  const found = await driver.photo({})
  expect(distance(pushed, built)).toBeGreaterThan(12)
  // Half a millimetre, also in the corners, where no marks are.
  expect(distance(found.grid, built)).toBeLessThan(3)

  const find = () => driver.findPrint({ width: 100, height: 50 })
  // 800 pixels are 200 mm at 0.25 mm each; less half the width, 50, and the 35 before the blade's
  // area, that leaves 115. Likewise 600 gives 150 − 25 = 125.
  expect(await find()).toEqual({ angle: 2, x: 115, y: 125 })
  // All zeros stand for a print that was not found.
  print = { angle: 0, cx: 0, cy: 0 }
  await expect(find()).rejects.toThrow('no print')
})

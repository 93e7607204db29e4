import { expect, test } from 'vitest'
import { drawShapes, paintPicture, setPageParameter } from './editor'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('NL3', 10)
const { tap, tapSheet, told, press, machine, untilReady, shot } = road

test('a picture is printed where it lies, at the height that the ink head has measured', async () => {
  const { page } = road.app
  await road.openEditor()
  await press({ action: 'active', value: 'printer' })
  await setPageParameter(page, 'mode', 'INK_PRINT')
  const base64 = await paintPicture(page, 100, 100, '#000')
  await drawShapes(page, { id: 'photo', type: 'BITMAP', x: 60, y: 40, width: 12, height: 12, base64 })
  // The machine finds nothing to measure: it stays where it is, and the user types the height.
  await press({ action: 'measuring', value: 'tooLow' })
  await tap('Process')
  await tapSheet('Process')
  await page.waitForURL(/#\/process/)
  await tap('Got it')
  await tap('Start')
  await told('The material is too far from the head. Raise it and measure again.')
  await shot('not-measured')
  await press({ action: 'measuring', value: 'works' })
  await tap('Measure automatically')
  await shot('measured')
  await tap('Confirm')
  await untilReady()
  await press({ action: 'start' })
  await told('Job complete')
  await shot('finished')
  const bed = await readBed(road.app.machines[0])
  const isPrinted = (left: number, top: number) =>
    bed.read({ left, top, right: left + 4, bottom: top + 4 }).includes(255)
  // Tenths of a millimetre, inside and outside of each corner.
  expect(isPrinted(600, 400)).toBe(true)
  expect(isPrinted(716, 516)).toBe(true)
  expect(isPrinted(594, 394)).toBe(false)
  expect(isPrinted(722, 522)).toBe(false)

  // The head dries unless it is back in its cap after it has looked for the next sheet.
  const isCapped = () => machine('values').toMatchObject({ 'Ink head': 'in its cap' })
  await isCapped()
  await press({ action: 'measuring', value: 'tooLow' })
  await tap('Process again')
  await tap('Start')
  await told('The material is too far from the head. Raise it and measure again.')
  await isCapped()
  await machine('complaints').toEqual([])
  expect(road.app.errors).toEqual([])
})

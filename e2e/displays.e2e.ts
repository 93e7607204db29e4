import { afterAll, beforeAll, expect, test } from 'vitest'
import { openModule, type ModulePage } from './canvas-page'

let canvas: ModulePage<typeof import('./pages/displays')>

beforeAll(async () => {
  canvas = await openModule('pages/displays.ts')
})

afterAll(() => canvas?.close())

test('a display made from a record writes the same record', async () => {
  expect(await canvas.call('rewriteRecords')).toEqual([])
  expect(await canvas.call('compareRecordOutlines')).toEqual([])
})

test.each([true, false])('what is shown is what the job burns (filled: %s)', async (isFill) => {
  const shares = await canvas.call('compareWithOutline', isFill)
  expect(Object.entries(shares).filter(([, share]) => share > 0.002)).toEqual([])
})

import { afterAll, beforeAll, expect, test } from 'vitest'
import { preprocessDxf } from '@/workers/dxf/convert'
import { toMillimetres } from '@/workers/dxf/dxf-helper'
import { DRAWINGS } from '@/workers/dxf/test-drawings'
import { openModule, type ModulePage } from './canvas-page'

let canvas: ModulePage<typeof import('./pages/drawings')>
beforeAll(async () => {
  canvas = await openModule('pages/drawings.ts')
})
afterAll(() => canvas?.close())

test.each(DRAWINGS)('a drawing of $name comes onto the canvas at its size', async ({ name, text, width, height }) => {
  // The reader that keeps splines as curves leaves hatches out.
  for (const parser of name === 'hatches' ? (['old'] as const) : (['old', 'new'] as const)) {
    const drawing = await preprocessDxf({ text, options: { parser, precision: 0.01 } })
    const imported = await canvas.call('importDrawing', toMillimetres(drawing))
    expect([imported.width, imported.height], parser).toEqual([expect.closeTo(width, 1), expect.closeTo(height, 1)])
  }
})

import { expect, test } from 'vitest'
import { placeContent } from './placement'

test('content lies in the middle of the screen, and begins within it where it is too long', () => {
  const margins = { left: 20, top: 20, right: 0, bottom: 0 }
  const place = (width: number, height: number) =>
    placeContent('center', 'center', { width: 820, height: 620 }, { width, height }, margins, 0)
  expect(place(400, 200)).toEqual({ x: 220, y: 220 })
  expect(place(125, 800)).toEqual({ x: 357.5, y: 20 })
})

/*
 * Runs the renderer on a page of its own in a real browser and checks pixels, pointer events and
 * the life of its canvas. The functions named in canvas.call belong to the page module, whose type
 * is imported for checking the names. Real input is sent from outside through the mouse, the
 * DevTools protocol and touches, and takeEvents then tells what reached the target. The tests
 * share one page.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openModule, type ModulePage } from './canvas-page'
import { openTouch } from './hand'

let canvas: ModulePage<typeof import('./pages/renderer')>

beforeAll(async () => {
  canvas = await openModule('pages/renderer.ts')
})

afterAll(() => canvas?.close())

test('the pixels of one object, whatever holds it', async () => {
  expect(await canvas.call('readObjects')).toEqual({
    size: [20, 10],
    outside: [0, 0, 0, 0],
    inside: [255, 0, 0, 127],
    large: [20, [255, 0, 0, 127]],
    masked: [
      [0, 0, 0, 0],
      [255, 0, 0, 127],
      [0, 0, 0, 0],
    ],
    blurReachesOut: true,
    isHiddenAgain: true,
    order: [0, 1, 2],
    screen: [0, 255, 0, 255],
  })
})

test('a drag goes on outside the object, and ends when the browser takes the finger away', async () => {
  const { page } = canvas
  // Events are told relative to the target, whose corner lies at 100,100: the press at 110,110
  // arrives as 10,10.
  await canvas.call('placeTarget')
  await page.mouse.move(110, 110)
  await page.mouse.down()
  await page.mouse.move(200, 210)
  await page.mouse.up()
  // This move comes after the button was released and must add no fourth event to the list.
  await page.mouse.move(110, 110)
  expect(await canvas.call('takeEvents')).toEqual([
    'start 10,10 touches none',
    'move 100,110 touches none',
    'pointerup 100,110 touches none',
  ])

  // Playwright's mouse cannot pose as a pen, so these events go through the DevTools protocol,
  // which takes a pointerType.
  const pen = await page.context().newCDPSession(page)
  for (const [type, x] of [
    ['mousePressed', 110],
    ['mouseMoved', 150],
    ['mouseReleased', 150],
  ] as const)
    await pen.send('Input.dispatchMouseEvent', { type, x, y: 110, button: 'left', buttons: 1, pointerType: 'pen' })
  expect(await canvas.call('takeEvents')).toEqual([
    'start 10,10 touches none',
    'move 50,10 touches none',
    'pointerup 50,10 touches none',
  ])

  const layFingers = await openTouch(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', ...places: [number, number][]) =>
    layFingers(type, ...places.map(([x, y]) => ({ x, y })))
  await touch('touchStart', [110, 110])
  await touch('touchMove', [150, 110])
  // Two fingers zoom.
  await touch('touchStart', [150, 110], [300, 200])
  // With a second finger down, the first one's way to 170 is not told as a move. Its place shows
  // up in the cancel instead, as 170 - 100 = 70.
  await touch('touchMove', [170, 110], [300, 200])
  await touch('touchCancel')
  expect(await canvas.call('takeEvents')).toEqual([
    'start 10,10 touches 1',
    'move 50,10 touches 1',
    'pointercancel 70,10 touches 0',
  ])
})

test('the canvas follows its element, and outlives other canvases and a lost context', async () => {
  expect(await canvas.call('resizeHost')).toEqual([500, 300])
  await canvas.call('narrowHost')
  // The canvas follows the narrowed element with a delay, so its size is polled for.
  await expect.poll(() => canvas.call('screenSize')).toEqual([300, 300])
  expect(await canvas.call('openManyCanvases')).toBe(true)
  expect(await canvas.call('loseContext')).toEqual([255, 0, 0, 255])
  expect(canvas.errors).toEqual([])
})

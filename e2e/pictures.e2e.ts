import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ModulePage } from './canvas-page'
import { openWorkerModule } from './worker-page'

let canvas: ModulePage<typeof import('./pages/pictures')>

beforeAll(async () => {
  canvas = await openWorkerModule('pages/pictures.ts')
})

afterAll(() => canvas?.close())

const RED = '255,0,0,255'
const BLUE = '0,0,255,255'
const NOTHING = '0,0,0,0'
const REVIVED = ['removed: none', 'undone: same', 'redone: none', 'imported: same']

test('a picture goes to the machine pixel by pixel, and survives its record', async () => {
  await canvas.call('start', 100, 80)
  expect(await canvas.call('job', [0.49, 0.99], [0.51, 0.49], [0.51, 0.51])).toEqual({
    place: [100, 70, 200, expect.closeTo(160)],
    size: [100, 80],
    colors: [RED, BLUE, NOTHING],
  })
  await expect
    .poll(() => canvas.call('hits', [10, 79], [90, 10], [90, 70], [99.9, 10], [101, 10]))
    .toEqual([true, true, false, true, false])
  await canvas.call('change', { brightness: 20, filterList: ['emboss'], angle: 30 })
  // At an angle its coarse pixels would leave steps on the edges.
  const { size, place } = await canvas.call('job')
  expect(size[0]! / place[2]).toBeCloseTo(10, 1)
  expect(await canvas.call('reviveBitmap')).toEqual(REVIVED)
})

test('a large picture is shown as it will be burnt once its slider rests', async () => {
  await canvas.call('start', 1600, 1200)
  const points: [number, number][] = [
    [0.1, 0.01],
    [0.9, 0.4],
    [0.1, 0.99],
    [0.9, 0.99],
  ]
  const colors = ['255,80,80,255', '80,80,255,255', '255,80,80,255', NOTHING]
  expect(await canvas.call('restSlider', { brightness: 20 }, ...points)).toEqual([colors, colors])
})

test('of a masked picture only what the mask leaves is burnt, hit and framed', async () => {
  const at = { x: 20, y: 5, offsetX: 20, offsetY: 5 }
  const mask = { type: 'PATH', dPath: 'M0 0H60V40H0Z M10 10H25V30H10Z', fillRule: 'evenodd', ...at } as const
  await canvas.call('start', 100, 80, { brightness: 20, mask: mask as never })
  const { size, colors, place } = await canvas.call('job', [0.1, 0.5], [0.3, 0.5], [0.9, 0.2], [0.9, 0.95])
  expect(colors).toEqual(['255,80,80,255', NOTHING, '80,80,255,255', NOTHING])
  // The mask's own line counts as inside.
  const near = (value: number) => expect.closeTo(value, -1)
  expect(size).toEqual([near(61), near(41)])
  expect(place).toEqual([near(140), near(80), near(122), near(82)])
  await expect
    .poll(() => canvas.call('hits', [25, 20], [40, 20], [70, 20], [10, 20]))
    .toEqual([true, false, true, false])
  expect(await canvas.call('shot', [0.1, 0.5], [0.3, 0.5], [0.9, 0.2])).toEqual({
    scale: [expect.closeTo(10, 1), expect.closeTo(10, 1)],
    colors: colors.slice(0, 3),
  })
  expect(await canvas.call('reviveBitmap')).toEqual(REVIVED)
  expect(canvas.errors).toEqual([])
})

test('a mask beside its picture becomes a shape again, and every step of its editing goes back', async () => {
  const picture = 'BITMAP 100 70 200 160'
  const cut = 'BITMAP 118 78 62 62'
  await canvas.call('start', 100, 80)
  await canvas.call('addShape', 'CIRCLE', 120, 80, 60)
  await expect.poll(() => canvas.call('pageState')).toBe(`can-build, ${picture}, CIRCLE 120 80 60 60`)
  await canvas.call('editMask')
  await canvas.call('finishMask')
  await expect.poll(() => canvas.call('pageState')).toBe(`can-modify, ${cut}`)
  await canvas.call('editMask')
  await canvas.call('moveMask', 300, 0)
  await canvas.call('finishMask')
  const steps = [await canvas.call('pageState')]
  for (const _ of Array(6)) steps.push(await canvas.call('undo'))
  expect(steps).toEqual([
    `-, ${picture}, CIRCLE 420 80 60 60`,
    'update, BITMAP 420 80 60 60',
    `update, ${cut}`,
    `-, ${cut}`,
    `create, ${cut}`,
    `-, ${picture}, CIRCLE 120 80 60 60`,
    `-, ${picture}`,
  ])
})

test('a rectangle shows at every size what it leaves of its picture', async () => {
  await canvas.call('start', 100, 80)
  await canvas.call('addShape', 'RECT', 120, 80, 20)
  await canvas.call('editMask')
  const colors = () => canvas.call('editedColors', [130, 90], [160, 120], [190, 120])
  const pale = '255,178,178,255'
  await expect.poll(colors).toEqual([RED, pale, pale])
  await canvas.call('scaleMask', 60)
  await expect.poll(colors).toEqual([RED, RED, pale])
  await canvas.call('undo')
  await expect.poll(colors).toEqual([RED, pale, pale])
  await canvas.call('finishMask')
})

const svg = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`
const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAAEElEQVR4nGP4z8DwHwQYYAwAR8oH+WdZbRcAAAAASUVORK5CYII='

test.each([
  ['<rect width="20" height="10" rx="5" fill="red"/>', ['RECT #ff0000 0 0 20 10']],
  ['<rect width="20" height="10" rx="5" ry="3" stroke="blue"/>', ['PATH #0000ff 0 0 20 10']],
  ['<polyline points="0,0 9,3" stroke="#000"/>', ['LINE #000000 0 0 9 3']],
  ['<polyline points="0,0 9,3 9,5" stroke="#000"/>', ['PATH #000000 0 0 9 5']],
  ['<path d="M0 0H9V9" fill="none"/><circle r="5"/>', ['CIRCLE #000000 0 0 10 10']],
  [
    '<style>.a { stroke: lime; transform: rotate(90deg) }</style><g class="a"><path d="M0 0H9V5"/></g><path d="M5 0H9V5"/>',
    ['PATH #00ff00 0 0 5 9', 'PATH #000000 10 0 4 5'],
  ],
  [
    '<path d="M0 0H9V5" style="fill: color(display-p3 1 0 0)"/><path d="M0 0H9V5" fill="light-dark(blue, white)"/>',
    ['PATH #ff0000 0 0 9 5', 'PATH #0000ff 0 0 9 5'],
  ],
  [
    '<defs><path id="p" d="M0 0H9V5" fill="none"/></defs><circle r="1"/><use xlink:href="#p" x="10" y="4" stroke="red"/>',
    ['CIRCLE #000000 0 0 2 2', 'PATH #ff0000 11 5 9 5'],
  ],
  [
    '<path id="p" d="M0 0H9V5"/><use xmlns:ns1="http://www.w3.org/1999/xlink" ns1:href="#p" x="10"/>',
    ['PATH #000000 0 0 9 5', 'PATH #000000 10 0 9 5'],
  ],
  ['<g id="a"><path d="M0 0H9V5"/><use href="#a"/></g><use href="#none"/><use/>', ['PATH #000000 0 0 9 5']],
  [`<image width="10" href="${PIXEL}"/><image href="a.png" width="9"/>`, ['BITMAP #000000 0 0 10 5']],
  [
    `<circle r="5" cx="5" cy="5"/><image width="10" height="10" href="${PIXEL}"/>
    <image width="10" height="10" href="${PIXEL}" preserveAspectRatio="xMidYMax meet"/>
    <image width="10" height="10" href="${PIXEL}" preserveAspectRatio="none"/>
    <image width="10" height="10" href="${PIXEL}" preserveAspectRatio="xMidYMid slice"/>`,
    [
      'CIRCLE #000000 0 0 10 10',
      'BITMAP #000000 0 2.5 10 5',
      'BITMAP #000000 0 5 10 5',
      'BITMAP #000000 0 0 10 10',
      'BITMAP #000000 0 0 10 10',
    ],
  ],
  [
    `<style>:root { --line: red } .a { stroke: var(--line); fill: none }</style><path class="a" d="M0 0H9V5"/>
    <path d="M0 0H9V5" fill="none" stroke="currentColor"/><rect width="-5" height="3"/>`,
    ['PATH #ff0000 0 0 9 5', 'PATH #000000 0 0 9 5'],
  ],
  [
    '<g display="none"><path d="M0 0H9"/></g><mask><circle r="5"/></mask><path d="M0 0H5V2"/>',
    ['PATH #000000 0 0 5 2'],
  ],
  [
    '<a href="#x"><path d="M0 0H9V5"/></a><g visibility="hidden"><circle r="5"/><path d="M10 0H15V5" visibility="visible"/></g>',
    ['PATH #000000 0 0 9 5', 'PATH #000000 10 0 5 5'],
  ],
  [
    '<circle r="1"/><rect x="9" width="20" height="10" style="transform: rotate(90deg); transform-box: fill-box; transform-origin: center"/>',
    ['CIRCLE #000000 0 4 2 2', 'RECT #000000 15 0 10 20'],
  ],
])('%s is imported', async (content, expected) => {
  expect(await canvas.call('importSVG', svg(content))).toEqual(expected)
  expect(await canvas.call('importSVG', svg(content), false)).toHaveLength(expected.length)
})

test.each([
  ['width="2cm" height="1cm" viewBox="0 0 40 20"', '20 10'],
  ['width="72pt" height="144pt" viewBox="5 5 10 10"', '101.6 50.8'],
  ['width="80px" viewBox="0 0 40 20"', '40 20'],
  ['width="80mm" height="40mm"', '10.6 5.3'],
  ['width="80mm" height="10mm" viewBox="0 0 40 20" preserveAspectRatio="none"', '80 10'],
  ['width="40" height="60" viewBox="0 0 40 20" preserveAspectRatio="none"', '40 60'],
  ['width="80mm" height="20mm" viewBox="0 0 40 20" preserveAspectRatio="xMidYMin slice"', '80 20'],
  ['width="80" height="20" viewBox="0 0 40 20" preserveAspectRatio="xMidYMin slice"', '40 10'],
])('a drawing with %s comes at its real size', async (size, expected) => {
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><path d="M0 0H40V20"/></svg>`
  expect(await canvas.call('importSVG', drawing)).toEqual([`PATH #000000 0 0 ${expected}`])
})

test('the picture of a turned, filled shape covers its place and no more', async () => {
  await canvas.call('importSVG', svg('<path d="M0 0H40L0 40Z"/>'))
  await canvas.call('change', { isFill: true, angle: 45 })
  const { place, size, colors } = await canvas.call('job', [0.5, 0.9], [0.1, 0.1])
  expect(size[0]! / size[1]!).toBeCloseTo(place[2] / place[3], 1)
  expect(place[2] / place[3]).toBeCloseTo(2)
  expect(colors.map((color) => color.endsWith(',255'))).toEqual([true, false])
})

test('nothing in a foreign drawing runs or loads', async () => {
  const requests: string[] = []
  canvas.page.on('request', (request) => requests.push(request.url()))
  const run = (n: number) => `window.ranScript = ${n}`
  const away = (name: string) => `url(http://away.test/${name}#x)`
  const hostile = `
    <style>@import ${away('1')}; @font-face { font-family: x; src: ${away('2')} }
      rect { stroke: red; fill: u\\72l(http://away.test/3#x); filter: ${away('4')}; background: ${away('5')} }</style>
    <script>${run(1)}</script>
    <rect width="9" height="5" onclick="${run(2)}" mask="${away('6')}" style="cursor: ${away('7')}"/>
    <image href="data:image/png;base64,AAAA" onerror="${run(3)}"/><image href="http://away.test/8"/>
    <use href="http://away.test/9#x"/><circle r="2" fill="${away('10')}" stroke="red"/>
    <foreignObject><iframe xmlns="http://www.w3.org/1999/xhtml" src="http://away.test/11" onload="${run(4)}"/></foreignObject>`
  expect(await canvas.call('importSVG', svg(hostile))).toHaveLength(2)
  await canvas.page.waitForTimeout(200)
  expect(await canvas.page.evaluate(() => 'ranScript' in window)).toBe(false)
  expect(requests.filter((url) => url.startsWith('http'))).toEqual([])
})

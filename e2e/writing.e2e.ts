import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { doubleClick, openModule, type ModulePage } from './canvas-page'
import { openTouch } from './hand'
import { loadLato } from './lato'

let canvas: ModulePage<typeof import('./pages/writing')>

beforeAll(async () => {
  canvas = await openModule('pages/writing.ts')
})

beforeEach(async () => {
  await canvas.call('useFont', await loadLato())
  await canvas.call('reset')
})

afterEach(() => expect(canvas.errors).toEqual([]))

afterAll(() => canvas?.close())

const read = () => canvas.call('read')

async function tap(x: number, y: number): Promise<void> {
  const at = await canvas.call('onScreen', x, y)
  await canvas.page.touchscreen.tap(at.x, at.y)
}

const enter = (text: string) => canvas.page.keyboard.type(text)

/** Begins a text with the tool. */
async function begin(): Promise<void> {
  await canvas.call('pickTool')
  await tap(100, 100)
}

test('a tap with the text tool begins a text, which is typed, left, opened again and taken back', async () => {
  const { keyboard } = canvas.page
  await begin()
  await expect.poll(read).toEqual(['|HELLO|'])
  await enter('To you')
  await keyboard.press('Enter')
  await enter('all')
  await expect.poll(read).toEqual(['To you\nall|'])
  await tap(20, 280)
  await expect.poll(read).toEqual(['To you\nall'])
  await expect.poll(() => canvas.call('selectedIds')).toHaveLength(1)

  const { x, y } = await canvas.call('placeOf', 4)
  await doubleClick(canvas.page, x, y)
  await expect.poll(read).toEqual(['To y|ou\nall'])
  await keyboard.press('Shift+End')
  await enter('es')
  await expect.poll(read).toEqual(['To yes|\nall'])
  await keyboard.press('Control+z')
  await expect.poll(read).toEqual(['To y|ou\nall'])
  await keyboard.press('Control+Shift+z')
  await expect.poll(read).toEqual(['To yes|\nall'])
  await keyboard.press('Escape')

  const walk = []
  while (await canvas.call('undo')) walk.push(...(await read()))
  expect(walk).toEqual(['To yes|\nall', 'To y|ou\nall', 'To you\nall', 'To you\nall|'])
  for (const expected of [...walk.reverse(), 'To yes\nall']) {
    await canvas.call('redo')
    await expect.poll(read).toEqual([expected])
  }
})

test('who has zoomed in goes on seeing what is typed', async () => {
  await begin()
  await canvas.page.evaluate('canvas.viewport.setZoom(10)')
  let text = ''
  for (const more of ['Hello '.repeat(5), '\n\nto you']) {
    await enter(more)
    text += more
    const { x, y } = await canvas.call('placeOf', text.length - 2)
    expect(x).toBeGreaterThan(0)
    expect(x).toBeLessThan(800)
    expect(y).toBeGreaterThan(0)
    expect(y).toBeLessThan(600)
  }
})

test('words that a Chinese keyboard puts together come as one step, and before their font is there', async () => {
  const lato = await loadLato()
  const wide = { ...lato.glyphData.H, advanceWidth: 25 }
  const glyphData = { ...lato.glyphData, 中: wide, 文: wide }
  await canvas.call('useFont', { ...lato, glyphData }, '中文')
  const cdp = await canvas.page.context().newCDPSession(canvas.page)
  await begin()
  for (const text of ['z', 'zhong', 'zhong wen']) {
    await cdp.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length })
    await canvas.page.waitForTimeout(text === 'zhong' ? 600 : 0)
  }
  await expect.poll(read).toEqual(['zhong wen|'])
  await canvas.page.keyboard.press('Escape')
  await cdp.send('Input.insertText', { text: '中文' })
  await expect.poll(read).toEqual(['中文|'])
  // Left before there is anything to see.
  await tap(20, 280)
  await canvas.page.waitForTimeout(100)
  expect((await canvas.call('records')).map(({ width }) => Math.round(width!))).toEqual([40])
  await canvas.call('undo')
  await expect.poll(read).toEqual(['中文|'])
  await canvas.call('undo')
  await expect.poll(read).toEqual([])
})

test('what is typed takes the shape of its font as soon as that is open, for undoing as well', async () => {
  const lato = await loadLato()
  const { H } = lato.glyphData
  const widths = async () => (await canvas.call('records')).map(({ width }) => Math.round(width!))
  await canvas.call('useFont', { ...lato, glyphData: { ...lato.glyphData, o: { ...H, advanceWidth: 60 } } }, 'o', {
    o: H,
  })
  await begin()
  await enter('oo')
  await expect.poll(widths).toEqual([75])
  await canvas.call('undo')
  await canvas.call('redo')
  await expect.poll(widths).toEqual([75])
})

test('taps and strokes put the caret and select', async () => {
  const { page } = canvas
  await begin()
  await enter('one two')
  const at = async (index: number, half?: 'left' | 'right') => canvas.call('placeOf', index, half)
  const cases = [
    [await at(4), 'one |two'],
    [await at(4, 'right'), 'one t|wo'],
    // Beside the text, but still meant for it.
    [{ x: (await at(6, 'right')).x + 12, y: (await at(6)).y }, 'one two|'],
  ] as const
  for (const [{ x, y }, expected] of cases) {
    await page.touchscreen.tap(x, y)
    await expect.poll(read).toEqual([expected])
    await page.waitForTimeout(320)
  }
  const from = await at(5)
  const to = await at(1)
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  await page.mouse.move(to.x, to.y, { steps: 4 })
  await page.mouse.up()
  await expect.poll(read).toEqual(['o|ne t|wo'])
  await page.keyboard.down('Shift')
  await page.mouse.click(from.x - 20, from.y)
  await page.keyboard.up('Shift')
  await expect.poll(read).toEqual(['one |t|wo'])
  await canvas.call('paste', 'X\r\nY')
  await expect.poll(read).toEqual(['one X\nY|wo'])
})

test('a text that was emptied or deleted is gone, and comes back', async () => {
  await begin()
  await canvas.page.keyboard.press('Backspace')
  await expect.poll(read).toEqual(['|'])
  await tap(20, 280)
  await expect.poll(read).toEqual([])
  await canvas.call('undo')
  await expect.poll(read).toEqual(['|'])
  await canvas.call('undo')
  await expect.poll(read).toEqual([])

  await begin()
  await canvas.call('removeSelected')
  await expect.poll(read).toEqual([])
  await canvas.call('add', { type: 'RECT', x: 10, y: 10, width: 40, height: 40 })
  await canvas.call('undo')
  await expect.poll(read).toEqual([])
  await canvas.call('undo')
  await expect.poll(read).toEqual(['|HELLO|'])
  await enter('Again')
  await expect.poll(read).toEqual(['Again|'])
})

test('two fingers beside a text zoom, and a tap on another element selects that', async () => {
  const [rect] = await canvas.call('add', { type: 'RECT', x: 20, y: 200, width: 40, height: 40 })
  await begin()
  const layFingers = await openTouch(canvas.page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...places: number[]) =>
    layFingers(type, ...places.map((x) => ({ x, y: 500 })))
  await touch('touchStart', 300)
  await touch('touchStart', 300, 500)
  await touch('touchMove', 290, 510)
  await touch('touchEnd')
  await expect.poll(read).toContain('|HELLO|')
  await tap(20, 220)
  await expect.poll(() => canvas.call('selectedIds')).toEqual([rect])
})

test('the knob beside a text bends it, and a double click makes it straight again', async () => {
  const { mouse, keyboard } = canvas.page
  await begin()
  await enter('All round')
  await expect.poll(() => canvas.call('curve')).toMatchObject({ isShown: false })
  await keyboard.press('Escape')
  const { x, y, isShown } = await canvas.call('curve')
  expect(isShown).toBe(true)
  const drag = async (dy: number) => {
    await mouse.move(x, y)
    await mouse.down()
    await mouse.move(x, y + dy, { steps: 4 })
  }
  // A click that trembles bends nothing.
  await drag(3)
  await mouse.up()
  expect((await canvas.call('curve')).curveY).toBe(0)
  await canvas.page.waitForTimeout(350)
  await drag(40)
  await canvas.page.waitForTimeout(100)
  await mouse.up()
  await canvas.page.waitForTimeout(400)
  const bent = await canvas.call('curve')
  expect(bent.curveY).toBeGreaterThan(15)
  const letter = await canvas.call('placeOf', 4)
  await doubleClick(canvas.page, letter.x, letter.y)
  await expect.poll(read).toEqual(['All |round'])
  await keyboard.press('Escape')
  await canvas.page.waitForTimeout(400)

  await doubleClick(canvas.page, bent.x, bent.y)
  expect((await canvas.call('curve')).curveY).toBe(0)
  await canvas.call('undo')
  expect((await canvas.call('curve')).curveY).toBe(bent.curveY)
})

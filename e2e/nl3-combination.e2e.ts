import { expect, test } from 'vitest'
import { compareLines } from '../machines/motion/compare'
import { drawShapes, paintPicture, setPageParameter, setParameters } from './editor'
import { asksBeforeClosing, openElsewhere, type App } from './harness'
import { readBed } from './ink'
import { machineRoad } from './machine-road'

const road = machineRoad('NL3', 10)
const { tap, tapSheet, told, press, machine, untilReady, shot } = road

/** Millimetres, and the colours in which the bed shows what the heads leave. */
const PHOTO = { head: 'PRINTER', x: 60, y: 40, side: 12 }
const SHAPES = [
  { head: 'BRUSH', x: 100, y: 40, side: 20, colour: '189,60,75', values: {} },
  { head: 'ACTIVE_CUT', x: 140, y: 40, side: 20, colour: '40,49,59', values: { cutValue: 400 } },
  { head: 'LASER', x: 180, y: 40, side: 20, colour: '127,127,127', values: { power: 50 } },
]
/** What is fitted for each task. */
const CHANGES = [{ active: 'printer', passive: 'pen', pen: '#bd3c4b' }, { active: 'knife' }, { active: 'laser20' }]

/** A blue photo and three squares, each for the head after which it is named. */
async function design() {
  const { page } = road.app
  await setPageParameter(page, 'mode', 'FREE_COMBINATION')
  const picture = { type: 'BITMAP' as const, base64: await paintPicture(page, 100, 100, '#00f') }
  const box = ({ head, x, y, side }: typeof PHOTO) => ({ id: head, x, y, width: side, height: side })
  await drawShapes(page, { ...box(PHOTO), ...picture }, ...SHAPES.map(box))
  await setParameters(page, PHOTO.head, { processHead: PHOTO.head })
  for (const { head, values } of SHAPES) await setParameters(page, head, { processHead: head, ...values })
}

/** How the page is closed between two tasks: the browser loads it anew, or another one takes over. */
const CLOSINGS = [
  async ({ page }: App) => {
    expect(await asksBeforeClosing(page)).toBe(true)
    await page.reload()
  },
  async (app: App) => {
    app.page = await openElsewhere(app)
  },
]

const ENDS = ['Task complete 1/3', 'Task complete 2/3', 'All tasks complete']

test(
  'a photo, a drawing, a cut and an engraving on one page are done head by head, each where it lies',
  { timeout: 300_000 },
  async () => {
    await road.openEditor()
    await design()
    // Thicker than usual: what is measured for the photo holds for the tools after it.
    await press({ action: 'thickness', value: 10 })
    await tap('Process')
    await tapSheet('Process')
    await road.app.page.waitForURL(/#\/process/)
    await tap('Got it')
    await shot('preview')
    for (const [index, heads] of CHANGES.entries()) {
      if (index) {
        await CLOSINGS[index - 1](road.app)
        await tap('Next')
      }
      for (const [action, value] of Object.entries(heads)) await press({ action, value })
      await tap(/^Start/)
      await untilReady()
      await press({ action: 'start' })
      await told(ENDS[index])
      await shot(`finished-${index + 1}`)
    }

    const bed = await readBed(road.app.machines[0])
    // Tenths of a millimetre.
    for (const { x, y, side, colour } of SHAPES) {
      const left = x * 10 - 50
      const top = y * 10 - 50
      const box = { left, top, right: left + 300, bottom: top + 300 }
      const outline = [x, y, x + side, y, x + side, y + side, x, y + side, x, y]
      expect(compareLines({ box, cells: bed.read(box) }, [outline])).toEqual({ stray: 0, missing: 0 })
      expect(bed.colourAt(x * 10 + 100, y * 10)).toBe(colour)
    }
    const isPrinted = (left: number, top: number) =>
      bed.read({ left, top, right: left + 4, bottom: top + 4 }).includes(255)
    expect(isPrinted(600, 400)).toBe(true)
    expect(isPrinted(716, 516)).toBe(true)
    expect(isPrinted(594, 394)).toBe(false)
    expect(isPrinted(722, 522)).toBe(false)
    // A repeated job begins with its first task.
    await tap('Process again')
    await told('Start 1/3')
    await machine('complaints').toEqual([])
    expect(road.app.errors).toEqual([])
  },
)

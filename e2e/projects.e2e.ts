import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App

beforeAll(async () => {
  app = await startApp({ machines: [] })
  await begin()
})

afterAll(() => app?.close())

/** Past the first questions, with a machine model. */
async function begin(): Promise<void> {
  const { page } = app
  await page.addInitScript(() => localStorage.setItem('PRIVACY_NEW_KEY', 'true'))
  await page.reload()
  await started()
  await page.evaluate(() => (globalThis as any).DE.deviceManager.changeDevice('TK2'))
}

const started = () => app.page.waitForFunction("document.querySelector('#app')?.childElementCount")

/** Puts rectangles of these widths onto the page that is shown. */
const draw = (...widths: number[]) =>
  app.page.evaluate((list) => {
    const canvas = (globalThis as any).dCanvasManager.currentCanvas
    const base = { type: 'RECT', x: 10, y: 10, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
    canvas.importDisplayJSON(list.map((width, i) => ({ ...base, id: `${Math.random()}-${i}`, width, height: 5 })))
  }, widths)

/** In the order in which jobs take them. */
const shownWidths = () =>
  app.page.evaluate(() =>
    (globalThis as any).dCanvasManager.exportCanvasJSON(false).map(({ width }: { width: number }) => Math.round(width)),
  )

const projects = <T>(run: string): Promise<T> =>
  app.page.evaluate(`(async () => { const projects = DE.projectStore, canvas = dCanvasManager; ${run} })()`)

test('pages, elements and processing data come back after a restart', async () => {
  await projects('await projects.createNewTempLmr()')
  await draw(20, 30)
  await projects('const id = canvas.addCanvas(); canvas.addCanvasId(id); await canvas.changeSingleCanvas(id)')
  expect(await shownWidths()).toEqual([])
  await draw(40)
  const before = await projects('return JSON.stringify((await canvas.toJson()).canvas)')
  const id = await projects('await projects.saveCurrentTempLmr(); return projects.getCurrentTempLmrFileId()')

  await app.page.reload()
  await started()
  await projects(`await projects.switchTempLmr(${JSON.stringify(id)})`)
  expect(await shownWidths()).toEqual([40])
  expect(JSON.parse(await projects('return JSON.stringify((await canvas.toJson()).canvas)'))).toEqual(
    JSON.parse(before as string),
  )
  await projects('await canvas.changeSingleCanvas(canvas.canvasDataList[0].id)')
  expect(await shownWidths()).toEqual([20, 30])
  expect(app.errors).toEqual([])
})

test('whatever comes at once, no project takes over the content of another', async () => {
  const faults = await projects(`
    const ids = []
    for (const width of [11, 22, 33]) {
      await projects.createNewTempLmr()
      ids.push([projects.getCurrentTempLmrFileId(), width])
      canvas.currentCanvas.importDisplayJSON([{ type: 'RECT', id: 'w' + width, x: 5, y: 5, width, height: 5,
        scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }])
      await projects.saveCurrentTempLmr()
    }
    let seed = 7
    const random = (n) => (seed = (seed * 16807) % 2147483647) % n
    const waiting = []
    for (let i = 0; i < 60; i++) {
      const step = random(4)
      if (step < 2) waiting.push(projects.saveCurrentTempLmr())
      else waiting.push(projects.switchTempLmr(ids[random(3)][0]))
      if (random(3) === 0) await new Promise((resolve) => setTimeout(resolve, random(40)))
    }
    await Promise.allSettled(waiting)
    const faults = []
    for (const [id, width] of ids) {
      await projects.switchTempLmr(id)
      const found = canvas.exportCanvasJSON(false).map((display) => Math.round(display.width))
      if (found.join() !== String(width)) faults.push([width, found])
    }
    return faults`)
  expect(faults).toEqual([])
  expect(app.errors).toEqual([])
})

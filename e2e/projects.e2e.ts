/*
 * Checks against the running application that saved projects keep their own content. One app is
 * started for both tests, and begin() brings it past the consent question to a chosen machine
 * model. The tests then drive the page's own stores through evaluate and recognise content by the
 * rounded widths of its rectangles. The first test restarts the page between saving and reading,
 * the second overlaps saves and switches and then opens each project in turn.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawShapes } from './editor'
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
  // An init script runs before the page's own scripts on each load, so the flag is there when the
  // application looks for it. The page is already loaded at this point, hence the reload that
  // follows.
  await page.addInitScript(() => localStorage.setItem('PRIVACY_NEW_KEY', 'true'))
  await page.reload()
  await started()
  await page.evaluate(() => DE.deviceManager.changeDevice('TK2'))
}

/**
 * A missing #app gives undefined and an empty one gives 0; both are falsy, so the wait lasts until
 * something has been rendered.
 */
const started = () => app.page.waitForFunction(() => document.querySelector('#app')?.childElementCount)

/** Puts rectangles of these widths onto the page that is shown. */
const draw = (...widths: number[]) =>
  drawShapes(app.page, ...widths.map((width, i) => ({ id: `${Math.random()}-${i}`, x: 10, y: 10, width, height: 5 })))

/** In the order in which jobs take them. */
const shownWidths = () => app.page.evaluate(() => dCanvasManager.pages.records().map(({ width }) => Math.round(width!)))

test('pages, elements and processing data come back after a restart', async () => {
  await app.page.evaluate(() => DE.projectStore.create())
  await draw(20, 30)
  await app.page.evaluate(async () => {
    const id = dCanvasManager.pages.add()
    dCanvasManager.histories.addPage(id)
    await dCanvasManager.openPage(id)
  })
  // The new page must be the one shown before drawing goes on, or the 40 would land beside 20 and
  // 30.
  await expect.poll(shownWidths).toEqual([])
  await draw(40)
  // Taken as text before the restart and parsed again for the comparison, so the order of keys
  // does not matter.
  const before = await app.page.evaluate(async () => JSON.stringify((await dCanvasManager.toJson()).canvas))
  const id = await app.page.evaluate(async () => {
    await DE.projectStore.saveCurrent()
    return DE.projectStore.currentId
  })

  await app.page.reload()
  await started()
  await app.page.evaluate((project) => DE.projectStore.switchTo(project), id)
  // The page that was open when the project was saved is the one shown again, hence 40 and not 20
  // and 30.
  await expect.poll(shownWidths).toEqual([40])
  expect(
    JSON.parse(await app.page.evaluate(async () => JSON.stringify((await dCanvasManager.toJson()).canvas))),
  ).toEqual(JSON.parse(before))
  await app.page.evaluate(() => dCanvasManager.openPage(dCanvasManager.pages.list[0].id))
  await expect.poll(shownWidths).toEqual([20, 30])
  expect(app.errors).toEqual([])
})

test('whatever comes at once, no project takes over the content of another', async () => {
  const ids: [project: string, width: number][] = []
  for (const width of [11, 22, 33]) {
    await app.page.evaluate(() => DE.projectStore.create())
    await draw(width)
    const project = await app.page.evaluate(async () => {
      await DE.projectStore.saveCurrent()
      return DE.projectStore.currentId
    })
    ids.push([project, width])
  }
  const faults = await app.page.evaluate(async (ids) => {
    // A fixed seed makes the same sequence of steps on each run. The first draw gives 7 * 16807 =
    // 117649, and 117649 % 4 = 1, so the first step is a save. The products stay far below 2^53
    // and are therefore exact.
    let seed = 7
    const random = (n: number) => {
      seed = (seed * 16807) % 2147483647
      return seed % n
    }
    const waiting = []
    for (let i = 0; i < 60; i++) {
      const step = random(4)
      // Nothing is awaited here: calls must overlap, and a pause follows only when random(3) gives
      // 0.
      if (step < 2) waiting.push(DE.projectStore.saveCurrent())
      else waiting.push(DE.projectStore.switchTo(ids[random(3)][0]))
      if (random(3) === 0) await new Promise((resolve) => setTimeout(resolve, random(40)))
    }
    // A call that is rejected does not end the trial, since what counts is the content found
    // afterwards.
    await Promise.allSettled(waiting)
    const faults = []
    for (const [id, width] of ids) {
      await DE.projectStore.switchTo(id)
      const found = dCanvasManager.pages.records().map((display) => Math.round(display.width!))
      // One rectangle of 11 joins to "11". An empty page gives "" and a mixed one "11,22", so both
      // are reported as faults.
      if (found.join() !== String(width)) faults.push([width, found])
    }
    return faults
  }, ids)
  expect(faults).toEqual([])
  expect(app.errors).toEqual([])
})

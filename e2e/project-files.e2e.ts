import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, startHostProgram, type App } from './harness'

let dataFolder: string
let app: App | undefined
beforeAll(async () => {
  dataFolder = await mkdtemp(join(tmpdir(), 'lathmere-projects-'))
  await writeFile(join(dataFolder, 'host-settings.json'), '{"searchNetwork": false}')
})
afterAll(() => app?.close())
afterAll(() => rm(dataFolder, { recursive: true, force: true }))

/** Past the first questions, with a machine model. */
async function begin(page: Page): Promise<void> {
  await page.evaluate(() => localStorage.setItem('PRIVACY_NEW_KEY', 'true'))
  await page.reload()
  await page.waitForFunction("document.querySelector('#app')?.childElementCount")
  await page.evaluate(() => (globalThis as any).DE.deviceManager.changeDevice('TK2'))
}

/** The editor opens a new project. */
async function edit(page: Page): Promise<void> {
  await page.evaluate(() => void (globalThis as any).DE.deviceManager.machine.host.router.push('/editor'))
  await page.waitForFunction('DE.projectStore?.haveOpenProject()')
}

/** Runs in the page, where `projects` and `canvas` are at hand. */
const run = <T>(page: Page, body: string): Promise<T> =>
  page.evaluate(`(async () => { const projects = DE.projectStore, canvas = dCanvasManager; ${body} })()`)

const SQUARE = `{ type: 'RECT', x: 10, y: 10, width: 20, height: 5, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 },
  pivot: { x: 0, y: 0 } }`

/** All of a project but its times and the cloud's address, with the numbers of pages in the place of their ids. */
const CONTENT = `
  const plain = (key, value) =>
    value instanceof Map ? Object.fromEntries(value) : typeof value === 'number' ? +value.toFixed(9) : value
  const { canvas: pages, device, extId } = await canvas.toJson()
  let text = JSON.stringify([pages, device, extId], plain)
  pages.forEach(({ id }, i) => (text = text.replaceAll(id, 'page ' + i)))
  return JSON.parse(text.replace(/http:..127[.:0-9]+/g, ''))`

test('a project is the same after a restart, from the list of projects and from outside', async () => {
  app = await startApp({ dataFolder, machines: [] })
  await begin(app.page)
  await edit(app.page)
  const fileId = await run<string>(
    app.page,
    `const draw = (list) => canvas.currentCanvas.importDisplayJSON(list)
    const photo = Object.assign(document.createElement('canvas'), { width: 60, height: 40 })
    photo.getContext('2d').fillRect(10, 10, 30, 20)
    draw([{ ...${SQUARE}, id: 'a' }, { ...${SQUARE}, id: 'b', x: 50 }])
    canvas.currentCanvas.selectSpecDisplays(['a', 'b'])
    canvas.currentCanvas.createGroup()
    draw([{ ...${SQUARE}, id: 'photo', type: 'BITMAP', y: 40, base64: photo.toDataURL() }])
    draw([{ ...${SQUARE}, id: 'words', type: 'TEXT', y: 70, text: 'Hello "<<<%base64%>>>"',
      style: { fontSize: 20, fontFamily: 'Lato', fontSubfamily: 'Regular', fontSource: 'build-in' } }])
    const { editor, form } = DE.deviceManager.machine.host
    canvas.selectSpecDisplays(['a'])
    editor.changeElements('power', 33)
    const material = form.materials.find(({ id }) => id > 0)
    if (material) editor.changePage('material', material)
    const page = canvas.addCanvas()
    canvas.addCanvasId(page)
    await canvas.changeSingleCanvas(page)
    draw([{ ...${SQUARE}, id: 'c' }])
    await projects.renameCurrentTempLmr('Both pages')
    await projects.saveLmrToLocal()
    return projects.getCurrentLmrFileId()`,
  )
  const before = await run<object>(app.page, CONTENT)
  for (const part of ['"photo"', 'Hello', '"power":33', '"material":1', '"page 1"'])
    expect(JSON.stringify(before)).toContain(part)
  await run(app.page, 'await projects.deleteAllTempLmrFile()')
  expect(app.errors).toEqual([])
  await app.close()

  app = await startApp({ dataFolder, machines: [] })
  await begin(app.page)
  await run(app.page, `await projects.openTempLmr('${fileId}')`)
  expect(await run(app.page, CONTENT)).toEqual(before)
  const path = join(dataFolder, 'projects/local', fileId, 'project.lmr')
  await run(app.page, `await projects.createNewTempLmr('${path}')`)
  expect(await run(app.page, CONTENT)).toEqual(before)
  expect(await run(app.page, 'return projects.allTempLmr.length')).toBe(2)

  // Files that are no projects, or half of one, change nothing; older ones open.
  const text = await readFile(path, 'utf8')
  const damaged = { cut: text.slice(0, text.length / 2), empty: '', other: '{"canvas": [], "canvasId": "a"}' }
  for (const [name, content] of Object.entries(damaged)) {
    const file = join(dataFolder, `${name}.lmr`)
    await writeFile(file, content)
    const shown = `canvas.currentCanvas.operationStack.marked = 1
      const failed = await projects.createNewTempLmr('${file}').then(() => '', String)
      return [failed.includes('open file error'), canvas.currentCanvas.operationStack.marked, projects.allTempLmr.length]`
    expect(await run(app.page, shown)).toEqual([true, 1, 2])
    expect(await run(app.page, CONTENT)).toEqual(before)
  }
  const halfWay = `canvas.showProject = () => {
      delete canvas.showProject
      canvas.clearAllElement()
      throw new Error('half-way')
    }
    return projects.createNewTempLmr('${path}').catch(String)`
  expect(await run(app.page, halfWay)).toContain('half-way')
  expect(await run(app.page, CONTENT)).toEqual(before)
  const old = {
    version: '1.2.9',
    canvasId: 'p',
    canvas: [{ id: 'p', displays: [{ type: 'RECT', id: 'r', width: 12 }] }],
  }
  const square = { x: 1, y: 1, height: 5, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
  Object.assign(old.canvas[0].displays[0], square)
  await writeFile(join(dataFolder, 'old.lmr'), JSON.stringify(old))
  await run(app.page, `await projects.createNewTempLmr('${join(dataFolder, 'old.lmr')}')`)
  expect(JSON.stringify(await run(app.page, CONTENT))).toContain('"width":12')

  // One version stored the sharpness of pictures 50 too low.
  const dot = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
  const picture = { ...square, type: 'BITMAP', id: 'b', width: 5, sharpness: 10, base64: dot }
  const blunt = { version: '2.0.77-nl3', canvasId: 'p', canvas: [{ id: 'p', displays: [picture] }, { id: 'q' }] }
  await writeFile(join(dataFolder, 'blunt.lmr'), JSON.stringify(blunt))
  const mended = `await projects.createNewTempLmr('${join(dataFolder, 'blunt.lmr')}')
    const [first, second] = canvas.allCurrentIds()
    canvas.renamePage(first, 'New name')
    for (const id of [second, first]) await canvas.changeSingleCanvas(id)
    return canvas.exportCanvasJSON(false)[0].sharpness`
  expect(await run(app.page, mended)).toBe(60)
  expect(app.errors).toEqual([])
  await app.close()
}, 120_000)

/** More of them find more: STEPS=500 for an evening. */
const STEPS = Number(process.env.STEPS ?? 60)

interface Walk {
  /** Where each rectangle was drawn, by its width. */
  drawn: Record<number, { project: string; page: string }>
  /** Rectangles up to this one were in a save that succeeded. */
  confirmed: number
  deleted: string[]
  last: number
  steps: number
}

/** Does everything at once, as a hasty user would, until it is ended. */
const HASTE = `
  const base = { type: 'RECT', y: 5, height: 5, scale: { x: 1, y: 1 }, skew: { x: 0, y: 0 }, pivot: { x: 0, y: 0 } }
  const random = (n) => Math.floor(Math.random() * n)
  const anyProject = () => projects.allTempLmr[random(projects.allTempLmr.length)]?.tempFileId
  function draw() {
    const project = projects.getCurrentTempLmrFileId()
    if (!project || projects.isLoadingProject()) return
    const width = ++walk.last
    walk.drawn[width] = { project, page: canvas.currentId }
    canvas.currentCanvas.importDisplayJSON([{ ...base, id: 'r' + width, x: 5, width }])
  }
  async function save() {
    const { last } = walk
    if (await projects.saveCurrentTempLmr()) walk.confirmed = Math.max(walk.confirmed, last)
  }
  async function turn() {
    if (canvas.canvasDataList.length < 2) canvas.addCanvasId(canvas.addCanvas())
    await canvas.changeSingleCanvas(canvas.canvasDataList[random(canvas.canvasDataList.length)].id)
  }
  async function remove() {
    const id = anyProject()
    if (!id || projects.allTempLmr.length < 3) return
    walk.deleted.push(id)
    await projects.deleteTempLmr(id)
  }
  const steps = [draw, draw, draw, save, save, turn, () => projects.switchTempLmr(anyProject()),
    () => projects.switchTempLmr(anyProject()), () => projects.allTempLmr.length < 5 && projects.createNewTempLmr(), remove]
  async function begin() {
    if ((await projects.getAllTempLmr()).length) await projects.switchTempLmr(anyProject())
    else await projects.createNewTempLmr()
  }
  walk.run = (async () => {
    while (!(await begin().then(() => true, () => false))) await new Promise((resolve) => setTimeout(resolve, 100))
    for (let i = 0; i < 25; i++) {
      walk.steps++
      Promise.resolve(steps[random(steps.length)]()).catch(() => undefined)
      if (random(3) === 0) await new Promise((resolve) => setTimeout(resolve, random(60)))
    }
    await projects.saveCurrentTempLmr()
  })().catch(() => undefined)`

const readWalk = async (page: Page): Promise<Walk> =>
  JSON.parse(await page.evaluate('JSON.stringify({ ...walk, run: 0 })'))

const SAVED = `(async () => {
  const { projectStore } = DE
  return !projectStore.currentTempLmr || projectStore.saveCurrentTempLmr().catch(() => false)
})()`

/** What lies on the disk: the page and the project of each rectangle. */
async function storedRectangles(): Promise<Map<number, { project: string; page: string }>> {
  const found = new Map<number, { project: string; page: string }>()
  const folder = join(dataFolder, 'projects/open')
  for (const project of await readdir(folder).catch(() => [])) {
    const text = await readFile(join(folder, project, 'project.lmr'), 'utf8').catch(() => '')
    for (const { id: page, displays = [] } of text ? JSON.parse(text).canvas : [])
      for (const { width } of displays) found.set(Math.round(width), { project, page })
  }
  return found
}

test('however often the host dies, no confirmed save is lost and no project holds what belongs to another', async () => {
  const port = 20_000 + Math.floor(Math.random() * 10_000)
  app = await startApp({ dataFolder, machines: [], port })
  const { page } = app
  let { killHost } = app
  let walk: Walk = { drawn: {}, confirmed: 0, deleted: [], last: 0, steps: 0 }
  await begin(page)
  await run(page, 'await projects.deleteAllTempLmrFile()')
  // Where no save is ever confirmed, nothing is tried: the time runs out.
  while (walk.steps < STEPS || !walk.confirmed) {
    await run(page, `globalThis.walk = ${JSON.stringify(walk)}; ${HASTE}`)
    const isUnderWay = `walk.steps > ${walk.steps + Math.random() * 25}`
    await page.waitForFunction(isUnderWay, null, { polling: 20 })
    await wait(Math.random() * 500)
    await killHost()
    walk = await readWalk(page)

    const stored = await storedRectangles()
    for (const [width, place] of stored)
      if (!walk.deleted.includes(walk.drawn[width].project))
        expect(place, `rectangle ${width}`).toEqual(walk.drawn[width])
    const lost = Object.entries(walk.drawn).filter(
      ([width, { project }]) =>
        Number(width) <= walk.confirmed && !walk.deleted.includes(project) && !stored.has(+width),
    )
    expect(lost).toEqual([])
    const isPageKept = Math.random() < 0.5
    if (!isPageKept) await page.goto('about:blank')
    const host = await startHostProgram({ dataFolder, port })
    killHost = host.kill
    if (isPageKept) {
      // The page goes on with the new host: nothing of the old one holds it up.
      await run(page, 'await globalThis.walk.run')
      await page.waitForFunction(SAVED, null, { polling: 200 })
      walk = await readWalk(page)
      continue
    }
    // What was never saved is gone for good, and no later save can confirm it.
    for (const width of Object.keys(walk.drawn)) if (!stored.has(+width)) delete walk.drawn[+width]
    await page.goto(host.url)
    await begin(page)
  }
  await killHost()
}, 600_000)

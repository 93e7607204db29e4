import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { drawShapes } from './editor'
import { startApp, stateOf, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['TK1', 'TK2', 'TK3'], speed: 1000 })
  await app.page.waitForFunction(() => globalThis.DE?.deviceManager)
  await app.page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
})
afterAll(() => app?.close())

const headOf = async (machine: number) => (await stateOf(app.machines[machine])).position.x

test('packages of several models work side by side, each with its own data and checks', async () => {
  const outcome = await app.page.evaluate(
    async (addresses) => {
      const { deviceManager, deviceService } = DE
      const machines: any[] = []
      for (const address of addresses)
        machines.push(await deviceManager.connect({ ...(await deviceService.getInfoByIp(address)), from: 'connect' }))
      await Promise.all(machines.map(({ driver }) => driver.move({ direction: 'right', distance: 25 })))
      return machines.map(({ model, info }) => ({
        id: model.id,
        cross: [info.redCrossOffsetX, info.redCrossOffsetY],
        area: model.area(info, { mode: 'LASER_PLANE', form: {} }).width,
        modes: model.modes.length,
        needsKey: info.isUsbKeyLock !== undefined,
      }))
    },
    app.machines.map(({ address }) => address),
  )
  const cross = [0, 0]
  expect(outcome).toEqual([
    { id: 'TK1', cross, area: 426, modes: 3, needsKey: false },
    { id: 'TK2', cross, area: 424, modes: 4, needsKey: false },
    { id: 'TK3', cross, area: 410.2, modes: 4, needsKey: true },
  ])
  expect(await Promise.all([0, 1, 2].map(headOf))).toEqual([41, 41, 41.8])
  expect(app.errors).toEqual([])
})

test('lines, a filled shape, a photo and a text become the files of a job', async () => {
  const { page, dataFolder } = app
  await page.evaluate(async () => {
    const { deviceManager } = DE
    await deviceManager.choose(deviceManager.machines.find(({ model }) => model.id === 'TK2')!)
    void deviceManager.machine!.app.router.push('/editor')
  })
  await page.waitForFunction(() => DE.projectStore?.flags.haveOpenProject)
  const photo = await page.evaluate(() => {
    const picture = Object.assign(document.createElement('canvas'), { width: 20, height: 20 })
    picture.getContext('2d')!.fillRect(5, 5, 10, 10)
    return picture.toDataURL()
  })
  const base = { y: 20, width: 10, height: 10 }
  await drawShapes(
    page,
    { ...base, id: 'line', x: 20 },
    { ...base, id: 'fill', x: 40, isFill: true },
    { ...base, id: 'photo', type: 'BITMAP', x: 60, base64: photo },
    { ...base, id: 'words', type: 'TEXT', x: 80, text: 'Hi', style: { fontSize: 20, fontFamily: 'Lato' } },
  )
  const outcome = await page.evaluate(async () => {
    const { jobs } = DE
    const machine = DE.deviceManager.machine!
    dCanvasManager.pages.canvas?.selection.setIds(['line', 'fill', 'photo', 'words'])
    machine.app.editor.changeSelection('power', 40)
    await new Promise((resolve) => setTimeout(resolve, 300))
    const { signal } = new AbortController()
    const job = await jobs.prepareJob(machine, await machine!.app.page('burn'), 'burn', signal)
    return jobs.programPaths(await jobs.makePrograms(machine, job, jobs.frameSettings(machine), signal))
  })
  expect(outcome).toEqual(['task/gcode.txt'])

  const read = (name: string) => readFile(join(dataFolder, 'task', name), 'utf8')
  const files = await readdir(join(dataFolder, 'task/originalData'))
  expect(files.sort().join(' ')).toBe(
    'border.svg borderManifest.json fill.png line.svg manifest.json photo.png svg-body.json',
  )
  // Lines with equal parameters share a file; curves stay curves up to the program.
  const lines = await read('originalData/line.svg')
  expect(lines).toContain(
    '<path fill="none" stroke="#000" stroke-width="1" fill-rule="nonzero" d="M20,20L30,20L30,30L20,30Z"/>',
  )
  expect(lines.match(/<path /g)).toHaveLength(2)
  expect(lines).toMatch(/[CQ]/)
  await expect.poll(() => read('originalData/svg-body.json')).toBe(`[
  {
    "fill": "<svg xmlns=\\"http://www.w3.org/2000/svg\\"  viewBox=\\"40 20 10 10\\" width=\\"100\\" height=\\"100\\" id='fill-svg'>\\n<path fill=\\"#000\\" stroke=\\"none\\" fill-rule=\\"nonzero\\" d=\\"M40,20L50,20L50,30L40,30Z\\"></path>\\n</svg>"
  }
]`)
  const { head, elements } = JSON.parse(await read('originalData/manifest.json'))
  expect(elements.map(({ id, type, power, speed, width }: any) => [id, type, power, speed, Math.round(width)])).toEqual(
    [
      ['line', 'Vector', 400, 1200, 66],
      ['fill', 'bitmap', 400, 4800, 100],
      ['photo', 'bitmap', 400, 4800, 100],
    ],
  )
  const program = await read('gcode.txt')
  expect(program.startsWith(head)).toBe(true)
  expect(program).toContain('G1 X14 S400 F1200\nG1 Y30\nG1 X4\nG1 Y20\n')

  // Another machine takes only what belongs to the last one off the canvas.
  const left = await page.evaluate(async () => {
    const { deviceManager } = DE
    const next = deviceManager.machines.find(({ model }) => model.id === 'TK3')!
    await deviceManager.choose(next, { resetsPages: false })
    return [deviceManager.extId, dCanvasManager.pages.canvas!.plugins.list.map(({ name }) => name)]
  })
  expect(left).toEqual(['TK3', expect.arrayContaining(['ruler', 'guideLine', 'textCurve'])])
  expect(app.errors).toEqual([])
})

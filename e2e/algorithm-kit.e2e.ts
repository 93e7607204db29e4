import { mkdir, readdir, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { BedCamera } from '../machines/cameras/bed-camera'
import { Marks } from '../machines/motion/marks'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp()
  await app.page.waitForFunction(() => globalThis.DeApi)
})
afterAll(() => app?.close())

const element = { power: 500, speed: 6000, repeat: 1, head: '', tail: '' }
const manifest = (...elements: object[]) =>
  JSON.stringify({ head: '# note\n', tail: '', params: {}, elements: elements.map((own) => ({ ...element, ...own })) })

/** Calls the page's own access to the kit. */
const kit = <Name extends keyof typeof DeApi.wasmKit>(name: Name, ...args: unknown[]): Promise<any> =>
  app.page.evaluate(([name, args]) => (DeApi.wasmKit[name] as Function)(...args), [name, args] as const)
const write = (name: string, text: string) =>
  app.page.evaluate(([name, text]) => DeApi.fileHelper.write(name, text), [name, text])

test('outlines grow, tabs are checked and drawings closed on their way to a program', async () => {
  await write('task/a.svg', '<svg><path d="M0 0L10 0L10 10L0 10L0.004 0"/></svg>')
  await write('task/break-point.json', '[{"id":"a","tabType":"TabNum","tabNumber":3,"tabSize":20}]')
  await write('task/manifest.json', manifest({ id: 'a', filename: 'a.svg' }))
  expect(await kit('qcmHandle', 'CheckUnbreakSync', { JsonName: 'break-point.json', inputDir: 'task/' })).toEqual({
    code: 0,
    Result: 'NO',
  })
  expect(await kit('kerf', { kerfData: [{ id: 'a', kerfDistance: 1 }], dstDir: 'task/' })).toEqual({ code: 0 })
  const { code, gcode } = await kit('genGCode', { inputDir: 'task', outputFile: 'task/gcode.txt' })
  expect(code).toBe(0)
  expect(gcode).toEqual(expect.stringMatching(/task\/gcode\.txt$/))
  const program = await app.page.evaluate((path) => DeApi.fileHelper.readText(path), gcode)
  expect(program).toMatch(/X11\b/)
  expect(await kit('process_path', gcode.replace('gcode.txt', 'a.svg'), 0.01)).toMatch(/closed\.svg$/)
  const measureJson = JSON.stringify([0, 10].map((x) => [0, 10].map((y) => ({ x, y, z: y }))))
  const surface = await kit('qcmHandle', 'GenSurfaceSync', { measureJson, divX: 20, divY: 20, tension: 0.3 })
  expect(JSON.parse(surface.ResultJson)[19][19]).toMatchObject({ x: 10, y: 10, z: 10 })
  expect(await kit('genGcodeToImage', 'task/gcode.txt')).toEqual({ code: -1, msg: 'not supported' })
})

test('a job that is ended half way, and no other, fails at once, leaves no program, and the next one runs', async () => {
  const folder = join(app.dataFolder, 'task')
  const noise = sharp({
    create: {
      width: 6000,
      height: 6000,
      channels: 3,
      background: '#888',
      noise: { type: 'gaussian', mean: 128, sigma: 40 },
    },
  })
  await noise.toColourspace('b-w').png({ compressionLevel: 1 }).toFile(join(folder, 'b.png'))
  const picture = { id: 'b', filename: 'b.png', type: 'bitmap', x: 0, y: 0, cWidth: 300, cHeight: 300 }
  await writeFile(join(folder, 'large.json'), manifest(picture))
  const request = { inputDir: 'task', outputFile: 'task/large.txt', manifestName: 'large.json' }
  const { answer, time, wholeTime, isSpared } = await app.page.evaluate(async (request) => {
    const { wasmKit } = DeApi
    const begun = performance.now()
    await wasmKit.genGCode(request)
    const wholeTime = performance.now() - begun
    let isRunning = true
    const running = wasmKit
      .genGCode(request)
      .catch(String)
      .finally(() => {
        isRunning = false
      })
    await new Promise((resolve) => setTimeout(resolve, 500))
    await wasmKit.killGcodeGenerate('task/other.txt')
    const isSpared = isRunning
    const started = performance.now()
    await wasmKit.killGcodeGenerate(request.outputFile)
    return { answer: await running, time: performance.now() - started, wholeTime, isSpared }
  }, request)
  expect(isSpared).toBe(true)
  expect(answer).toMatch(/cancelled/)
  expect(time).toBeLessThan(wholeTime / 3)
  expect((await readdir(folder)).filter((name) => name.startsWith('large.txt'))).toEqual([])

  // A newer request for the same file ends the older one; one that cannot be answered leaves no program of old.
  const answers = await app.page.evaluate(async (request) => {
    const { wasmKit } = DeApi
    const older = wasmKit.genGCode(request).catch(String)
    await new Promise((resolve) => setTimeout(resolve, 300))
    return Promise.all([older, wasmKit.genGCode({ ...request, manifestName: 'manifest.json' })])
  }, request)
  expect(answers).toEqual([expect.stringMatching(/cancelled/), expect.objectContaining({ code: 0 })])
  const programs = async () => (await readdir(folder)).filter((name) => name.startsWith('large.txt'))
  expect(await programs()).toEqual(['large.txt'])
  expect(await kit('genGCode', { ...request, funcName: 'unknown' })).toEqual({ code: -1, msg: 'not supported' })
  expect(await programs()).toEqual([])
})

test('photos of the bed come back in the size that each machine lays under its design', async () => {
  const folder = join(app.dataFolder, 'photos')
  await mkdir(folder, { recursive: true })
  const camera = new BedCamera({ photo: { width: 800, height: 600 }, view: { x: 0, y: 0, width: 400, height: 300 } })
  const marks = new Marks()
  for (let x = 0; x <= 400; x += 100)
    for (let y = 0; y <= 300; y += 100)
      for (let side = -2000; side <= 2000; side += 100)
        marks.of('beam').burnLine(x * 1000 - 2000, y * 1000 + side, x * 1000 + 2000, y * 1000 + side, 1000)
  const grid = camera.gridFile()
  await writeFile(join(folder, 'bed.jpg'), await camera.photo(marks))
  await writeFile(join(folder, 'grid.json'), grid)
  const photo = 'photos/bed.jpg'
  const gridFile = 'photos/grid.json'

  const correct = async (name: keyof typeof DeApi.wasmKit, ...args: unknown[]) => {
    const path: string = await kit(name, ...args)
    const { width, height, format } = await sharp(join(folder, basename(path))).metadata()
    return [width, height, format]
  }
  expect(await correct('correct_NL1', photo, grid, 3)).toEqual([1600, 1200, 'png'])
  expect(await correct('correct_hw1', photo, grid, 3, 20, 15)).toEqual([1960, 1160, 'png'])
  expect(await correct('correct_HW2', photo, gridFile, 3, 20, 15, false)).toEqual([2440, 1220, 'png'])
  expect(await correct('correct_HW2', photo, gridFile, 3, 20, 15, true)).toEqual([2800, 2000, 'png'])
  const request = { imagePath: photo, jsonPath: gridFile, calibPath: 'photos/background.jpg', QUALITY: 95 }
  expect(await correct('correctImage', request)).toEqual([2200, 2200, 'jpeg'])

  const { newFilePath, points } = await kit('apply_second_calib', photo, grid)
  expect(JSON.parse(points)).toMatchObject({ cx: 20, image_src_w: 800 })
  const files = await readdir(folder)
  expect(files).toContain(basename(newFilePath))
  await expect(kit('correctImage', { ...request, imagePath: gridFile, calibPath: 'photos/b.jpg' })).rejects.toThrow()
  expect(await readdir(folder)).toEqual(files)

  const spots = camera.spots(0, 30)
  await writeFile(join(folder, 'spots.txt'), spots.map((spot) => spot.join(' ')).join('\n'))
  await writeFile(join(folder, 'spots.json'), JSON.stringify(spots))
  await writeFile(join(folder, 'spot.jpg'), await camera.spotPhoto(12))
  const measured = JSON.parse(await kit('measurement', 'photos/spot.jpg', gridFile, 'photos/spots.txt', false))
  expect(measured).toEqual({ z: expect.closeTo(12, 0), y: expect.closeTo(150, 0) })
  const search = { irJsonPata: 'photos/spots.json', floatGX: 110, floatGY: 110 }
  const way = JSON.parse(await kit('qx402Measure', { ...search, measurePath: 'photos/spot.jpg' }))
  expect(way).toEqual({ measure_z: expect.closeTo(12, 0) })
  expect(await kit('qx402Measure', { ...search, measurePath: photo })).toBe('NON')
})

test('print data takes the place of the old, and none is left where it is ended half way', async () => {
  const folder = join(app.dataFolder, 'task')
  await sharp({ create: { width: 500, height: 500, channels: 3, background: '#08f' } })
    .png()
    .toFile(join(folder, 'c.png'))
  const page = (size: number) => {
    const place = { start_x: 0, start_y: size - 3.615, z_num: 5, pieces_h: 3.615, cWidth: size, cHeight: size }
    const dots = { widthDpi: 635, destWidthPixel: size * 25, destHeightPixel: size * 47 }
    return manifest({ id: 'c', filename: 'c.png', type: 'bitmap', passNum: 2, weave: true, ...place, ...dots })
  }
  await write('task/small.json', page(3))
  await write('task/large.json', page(400))
  await write('task/ink/7.mbd', 'old')
  await write('task/ink/gcode.txt', 'kept')
  const request = { inputDir: 'task', outputDir: 'task/ink', manifestName: '/small.json' }
  expect(await kit('inkJetMdb', request)).toEqual({ code: 0 })
  const files = async () => (await readdir(join(folder, 'ink'))).sort()
  expect(await files()).toEqual(['0.mbd', '1.mbd', 'gcode.txt'])

  const answer = await app.page.evaluate(async (request) => {
    const { wasmKit } = DeApi
    const running = wasmKit.inkJetMdb({ ...request, manifestName: '/large.json' }).catch(String)
    await new Promise((resolve) => setTimeout(resolve, 1000))
    await wasmKit.killGcodeGenerate()
    return running
  }, request)
  expect(answer).toMatch(/cancelled/)
  expect(await files()).toEqual(['gcode.txt'])
  expect(await kit('inkJetMdb', { ...request, manifestName: '/../small.json' }).catch(String)).toMatch(
    /plain file name/,
  )
})

test('a relief is cut into its layers, and none is left where that is ended half way', async () => {
  const folder = join(app.dataFolder, 'task')
  await sharp({ create: { width: 500, height: 500, channels: 3, background: '#888' } })
    .png()
    .toFile(join(folder, 'depths.png'))
  await write('task/layers/other.png', 'kept')
  expect(await kit('sliceImage', 2, 'task/depths.png', 'task/layers', 'relief')).toEqual({ code: 0 })
  const files = async () => (await readdir(join(folder, 'layers'))).sort()
  expect(await files()).toEqual(['other.png', 'relief-1.png', 'relief-2.png'])

  const answer = await app.page.evaluate(async () => {
    const { wasmKit } = DeApi
    const running = wasmKit.sliceImage(50_000, 'task/depths.png', 'task/layers', 'deep').catch(String)
    await new Promise((resolve) => setTimeout(resolve, 500))
    await wasmKit.killGcodeGenerate()
    return running
  })
  expect(answer).toMatch(/cancelled/)
  expect(await files()).toEqual(['other.png', 'relief-1.png', 'relief-2.png'])
  const outside = await kit('sliceImage', 2, 'task/depths.png', 'task/layers', '../x').catch(String)
  expect(outside).toMatch(/plain file name/)
})

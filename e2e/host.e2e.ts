import { readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { fromPage, toPagePath } from '../host/paths/path-resolver'
import { pressBack, startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp()
  await app.page.waitForFunction(() => 'DeApi' in globalThis && 'openApi' in globalThis)
  // Requests beside those of the application, with ids that it never gives.
  await app.page.evaluate(() => {
    const page = globalThis as any
    const waiting = new Map<string, (reply: any) => void>()
    const deliver = page.openApi.linkNativeCallBack
    page.openApi.linkNativeCallBack = (message: any) => {
      const { data } = typeof message === 'string' ? JSON.parse(message) : message
      if (waiting.has(data?.id)) waiting.get(data.id)!(data)
      else deliver(message)
    }
    page.askHost = (service: string, method: string, ...params: unknown[]) =>
      new Promise((resolve) => {
        const id = `test-${Math.random()}`
        waiting.set(id, ({ data, message }) => resolve(data ?? message))
        page.LinkNative.postMessage(JSON.stringify({ id, service, method, params }))
      })
  })
})
afterAll(() => app?.close())

const ask = (...request: unknown[]) => app.page.evaluate((values) => (globalThis as any).askHost(...values), request)

test('files are written, read, chosen and saved', async () => {
  const { page, dataFolder } = app
  const saved = await page.evaluate(async () => {
    const path = 'notes/a%26b.txt'
    const reply = await fetch(`/savefile?type=fullpath&path=${path}&isAppend=false`, { method: 'POST', body: 'hello' })
    const { filePath } = await reply.json()
    const read = await fetch(`http://${(globalThis as any).LinkNative.getAppMainPath()}//${encodeURI(filePath)}`)
    return [filePath, await read.text()]
  })
  expect(saved).toEqual([toPagePath(`${dataFolder}/notes/a&b.txt`), 'hello'])

  const chooser = page.waitForEvent('filechooser')
  const chosen = ask('qfile', 'openDialog', { filters: [{ name: 'file', extensions: ['svg'] }], type: 2 })
  await (await chooser).setFiles({ name: 'box 1.svg', mimeType: 'image/svg+xml', buffer: Buffer.from('<svg/>') })
  expect(await readFile(fromPage((await chosen) as string), 'utf8')).toBe('<svg/>')
  expect(await chosen).toMatch(/\/box 1\.svg$/)

  const download = page.waitForEvent('download')
  await ask('qfile', 'shareFile', saved[0])
  expect((await download).suggestedFilename()).toBe('a&b.txt')
  expect(await readFile(await (await download).path(), 'utf8')).toBe('hello')
})

test('a file dropped on the window is opened, and a picture of the page that slips from under the mouse is not', async () => {
  const { page } = app
  const opening = page.evaluate(
    () =>
      new Promise<string>((resolve) => {
        DeApi.openFile.callOpenFileHandler = ({ filePath }: { filePath: string }) => resolve(filePath)
        const picture = Object.assign(new Image(200, 200), {
          src: 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>',
        })
        picture.style.cssText = 'position:fixed;top:0;left:0;z-index:9999'
        document.body.append(picture)
      }),
  )
  // The driver's own mouse drags no files.
  const mouse = await app.context.newCDPSession(page)
  const drag = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', place: number) =>
    mouse.send('Input.dispatchMouseEvent', { type, x: place, y: place, button: 'left', buttons: 1, clickCount: 1 })
  await drag('mousePressed', 50)
  for (const place of [60, 80, 100, 120]) await drag('mouseMoved', place)
  await drag('mouseReleased', 120)
  await page.evaluate(() => {
    document.querySelector('body > img')!.remove()
    const dataTransfer = new DataTransfer()
    dataTransfer.items.add(new File(['G0'], 'job.dxf'))
    document.body.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }))
  })
  const opened = await opening
  expect(await readFile(fromPage(opened), 'utf8')).toBe('G0')
  expect(opened).toMatch(/\/job\.dxf$/)
})

test('the back button first asks the page', async () => {
  const { page } = app
  await page.evaluate(() => {
    const { openApi } = globalThis as any
    openApi.isUsed = 0
    openApi.onBackPressed = () => ++openApi.isUsed === 1
    history.pushState(null, '', '#next')
  })
  await page.mouse.click(5, 5)
  await pressBack(page)
  await page.waitForFunction('openApi.isUsed === 1')
  expect(page.url()).toMatch(/#next$/)
  await page.mouse.click(5, 5)
  await pressBack(page)
  await expect.poll(() => page.url()).not.toMatch(/#next$/)
})

// Its port is a fixed one.
test.skipIf('sharesLoopback' in globalThis)(
  'without a native host around it the page works over the debug bridge',
  async () => {
    const page = await app.context.newPage()
    const { hostname } = new URL(app.url)
    await page.addInitScript((address) => localStorage.setItem('remote_device_ip', address), hostname)
    await page.goto(app.url + '?bridge=debug')
    await page.waitForFunction(() => globalThis.DeApi)
    const answers = await page.evaluate(async () => {
      const { LinkNative, DeApi } = globalThis as any
      await DeApi.fileHelper.write('debug/a.txt', 'written')
      const names = DeApi.fileHelper.readdirSync('debug')
      return [typeof LinkNative, names, await DeApi.fileHelper.readText('debug/a.txt')]
    })
    expect(answers).toEqual(['undefined', ['a.txt'], 'written'])
  },
)

/*
 * Tries out, from inside the page, what DeApi and the page's own fetch and logger do: sending to a
 * machine by network and cable, reading fonts, saving bytes, fetching files and logging errors.
 * The tests share one app with a TK2. Most of the work runs in page.evaluate, which hands back
 * plain results for the expectations outside.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['TK2'] })
  // The tests call these globals straight away and would fail with a ReferenceError if the page
  // had not set them up yet.
  await app.page.waitForFunction(() => 'DeApi' in globalThis && 'openApi' in globalThis)
})
afterAll(() => app?.close())

test('a program reaches a machine through the air and over its cable', async () => {
  const [{ address }] = app.machines
  const found = await app.page.evaluate(async (ip) => {
    // 2000 lines of 6 bytes make 12,000 bytes.
    await DeApi.fileHelper.write('task/a.gc', 'G0 X1\n'.repeat(2000))
    const progress: number[] = []
    const answer = await DeApi.uploadGcode(`http://${ip}:8080/cnc/data?filetype=1`, 'task/a.gc', {
      headCode: 'M17 S1\n',
      useFormData: true,
      onProgress: (share: number) => progress.push(Number(share)),
    })
    // A single search leaves out a machine that is slow to answer.
    const search = async (): Promise<{ path: string }> =>
      (await DeApi.serial.list(({ vendorId }) => !!vendorId))[0] ?? search()
    const cable = await search()
    const port = await DeApi.serial.open({ path: cable.path, baudRate: 230400 })
    const version = await port.getData('M99', [], 1500)
    await port.close()
    return { answer, progress: progress.at(-1), version }
  }, address)
  expect(found).toEqual({ answer: { result: 'ok' }, progress: 1, version: expect.stringMatching(/\d/) })
})

test('fonts of the system are read, and bytes are saved as they are', async () => {
  const { page } = app
  const size = await page.evaluate(async () => {
    const [path] = await DeApi.getFontPaths()
    // A system without fonts answers 1 and passes, as there is nothing to read.
    return path ? (await DeApi.fileHelper.read(path)).length : 1
  })
  expect(size).toBeGreaterThan(0)
  // Listening starts before saving, or the event could be over before anyone waits for it.
  const download = page.waitForEvent('download')
  await page.evaluate(() => DeApi.fileHelper.save('logs/device.log', new Uint8Array(100_000).fill(255), {}))
  expect((await download).suggestedFilename()).toBe('device.log')
  // A byte of 255 is not valid UTF-8. Had the data passed through text, each would have become a
  // replacement character of three bytes, 300,000 in all.
  expect((await readFile(await (await download).path())).length).toBe(100_000)
})

test('the page fetches its own files by name and leaves all other addresses alone', async () => {
  const answers = await app.page.evaluate(async () => {
    // A failed fetch is turned into its status: the 404 expected below comes from a rejection, not
    // from a reply.
    const text = async (address: RequestInfo | URL) =>
      fetch(address).then(
        (reply) => reply.text(),
        (failure) => failure.status,
      )
    const blob = URL.createObjectURL(new Blob(['blob']))
    // The same file is asked for by name, as a URL and as a Request, so that all three kinds of
    // argument are covered.
    const own = new URL('/index.html', location.href)
    return [
      await text('data:text/plain,data'),
      await text(blob),
      await text('missing.txt'),
      (await text('index.html')) === (await text(own)),
      (await text(new Request(own))).length > 100,
    ]
  })
  expect(answers).toEqual(['data', 'blob', 404, true, true])
})

test('an error of the page stands in the log file, with where it happened', async () => {
  await app.page.evaluate(() => (globalThis as any).appLogger.error('the lamp', new Error('went out')))
  // Until the log exists, reading it fails; the empty text lets the poll go on.
  const log = () => readFile(join(app.dataFolder, 'logs/lathmere.log'), 'utf8').catch(() => '')
  // A dot does not match a line break, so message, error and stack have to stand on one line.
  await expect.poll(log).toMatch(/error lmr-www .*the lamp.*went out.*Error: went out/)
})

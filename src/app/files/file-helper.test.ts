/*
 * Runs the file functions against a started test host: page fetches and bridge requests are both
 * led to it, so that what a test writes can be read back from disk. The tests share one host and
 * its data, and the last one needs a project that an earlier one saved.
 */
import { readdir, readFile } from 'node:fs/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { fromPage } from '../../../host/paths/path-resolver'
import { startTestHost, type TestHost } from '../../../host/test-host'
import { middleCenter } from '../bridge/broker'
import { hostGlobals } from '../bridge/platform'
import { fileHelper } from './file-helper'
import { projectFiles } from './project-files'

const systemFetch = globalThis.fetch
let host: TestHost
/** The number of the write, among those that follow, that the host does not confirm. */
let lostWrite = 0

beforeAll(async () => {
  host = await startTestHost()
  // Must come before the tests, since `getPath` builds full paths from this root.
  hostGlobals.appDataPath = await host.call('qfile', 'getAPPHomePath')
  globalThis.fetch = async (address, options) => {
    // Counts down with each fetch, reads included. With 3, two pass and the third is answered as
    // unconfirmed without reaching the host; at 0 everything passes again.
    if (lostWrite && !--lostWrite) return Response.json({ result: false, filePath: '' })
    const headers = { ...host.asPage, ...(options?.headers as object) }
    // The page's addresses are relative, which Node's `fetch` refuses, so they are resolved
    // against the host.
    return systemFetch(new URL(String(address), host.url), { ...options, headers })
  }
  middleCenter.delegate = {
    // The answer goes back under the id of its request, with code 0 for success and 1 for failure.
    request: ({ id, service, method, params }) =>
      void host.call(service, method, ...(params as unknown[])).then(
        (data) => middleCenter.onResponse({ id, code: 0, data }),
        ({ message }) => middleCenter.onResponse({ id, code: 1, message }),
      ),
  }
})
afterAll(async () => {
  globalThis.fetch = systemFetch
  await host.stop()
})

test('names and paths of any form lead to the same file', async () => {
  // Windows has no names with a question mark.
  const name = `a & b #1 100%+${process.platform === 'win32' ? '' : '?'}.txt`
  await fileHelper.writeData(`notes/${name}`, 'one')
  await fileHelper.appendFileSync(`notes/${name}`, '\ntwo')
  const full = fileHelper.getPath(`notes/${name}`)
  expect(await readFile(fromPage(full), 'utf8')).toBe('one\ntwo')
  const lines: string[] = []
  await fileHelper.readLineByLine(full, (line) => lines.push(line))
  expect(lines).toEqual(['one', 'two'])
  expect(await fileHelper.statFile(`notes/${name}`)).toMatchObject({ size: 7, mtime: expect.any(Date) })

  // Byte 255 never occurs in UTF-8, so it would not survive being treated as text on the way.
  await fileHelper.write('notes/b.bin', 'AP8=', { encoding: 'base64' })
  expect(await fileHelper.readBytes('notes/b.bin')).toEqual(Uint8Array.of(0, 255))
  await expect(fileHelper.readText('notes/none')).rejects.toThrow('read file error. path: notes/none')
  await expect(fileHelper.readProcessParam('notes/none')).resolves.toEqual({})
})

test('projects saved at the same time keep their own parts', async () => {
  // The three parts join to `{"a":"first"}`. Both saves may start within the same millisecond, and
  // only differing stamps keep their staged files apart.
  const save = (name: string) =>
    projectFiles.saveParts({ name, fileId: '', extId: 'TK1' }, ['{"a":"', name, '"}'], 'data:image/png;base64,')
  const saved = await Promise.all([save('first'), save('second')])
  const texts = saved.map(async ({ fileId }) => fileHelper.readJSON((await projectFiles.find(fileId))!.path))
  expect(await Promise.all(texts)).toEqual([{ a: 'first' }, { a: 'second' }])
})

test('a part that was not written ends the save, leaves nothing behind, and the project stays as it was', async () => {
  const before = await projectFiles.list()
  const staged = () => readdir(host.folders.temp)
  const stagedBefore = await staged()
  // The cover is write one, part '1' write two and part '2' write three. When the third is lost, a
  // cover and a begun project file are there to be removed.
  lostWrite = 3
  const about = { name: 'lost', fileId: before[0].fileId, extId: 'TK1' }
  await expect(projectFiles.saveParts(about, ['1', '2', '3'], '')).rejects.toThrow('save file fail')
  lostWrite = 1
  await expect(projectFiles.autoSave2Tmp(['1', '2'])).rejects.toThrow('save file fail')
  expect(await projectFiles.list()).toEqual(before)
  // The save does not wait for its removals, so the folder is polled until it is as before.
  await vi.waitFor(async () => expect(await staged()).toEqual(stagedBefore))
})

/*
 * Tests the file methods through a running test host, as the page would call them, and checks the
 * results on the disk. One host and one data folder serve all tests, so files made by an earlier
 * test are used by later ones and the order counts. Long transfers answer early, so their outcome
 * is read from the host's list of events. A small local server plays the machine and the download
 * source.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { strToU8, unzipSync, zipSync } from 'fflate'
import { extract } from 'tar-stream'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { generateGcode } from '../../kit/generate-gcode'
import { fromPage, toPagePath } from '../../paths/path-resolver'
import { startTestHost, type TestHost } from '../../test-host'
import { unzipArchive } from './archives'
import { ProjectShelf } from './project-shelf'

let host: TestHost
let root: string
beforeAll(async () => {
  host = await startTestHost()
  root = host.folders.root
})
afterAll(() => host.stop())

/**
 * Test files are placed and inspected directly on the disk, past the host.
 */
const file = (...parts: string[]) => join(root, ...parts)
const call = (method: string, ...params: unknown[]) => host.call('qfile', method, ...params)

describe('archives', () => {
  // One step up, one hidden behind a folder, and one with a backslash, which must be refused on
  // every system.
  test.each(['../outside.txt', 'a/../../outside.txt', '..\\outside.txt'])(
    '%s may not leave the target',
    async (name) => {
      // The good file comes first, so something has already been unpacked when the bad name turns
      // up.
      writeFileSync(file('bad.zip'), zipSync({ 'good.txt': strToU8('good'), [name]: strToU8('bad') }))
      await expect(call('unzipFile', 'bad.zip', 'unpacked')).rejects.toThrow('leaves it')
      // Neither the stray file nor the target may exist: the good file went no further than the
      // staging folder.
      expect(existsSync(file('outside.txt')) || existsSync(file('unpacked'))).toBe(false)
    },
  )

  test('an incomplete archive changes nothing', async () => {
    // Level 0 stores the 20,000 bytes as they are, so the cut at 9,000 falls into the middle of
    // the content.
    const whole = zipSync({ 'index.js': strToU8('new '.repeat(5000)) }, { level: 0 })
    mkdirSync(file('package'))
    writeFileSync(file('package/index.js'), 'old')
    writeFileSync(file('half.zip'), whole.subarray(0, 9000))
    await expect(call('unzipFile', 'half.zip', 'package')).rejects.toThrow()
    expect(readFileSync(file('package/index.js'), 'utf8')).toBe('old')
    // The staging folder must be gone too, not only the old file be intact.
    expect(readdirSync(root).filter((name) => name.endsWith('.part'))).toEqual([])
  })

  test('an archive that holds more than is permitted is refused', async () => {
    writeFileSync(file('bomb.zip'), zipSync({ 'a.bin': new Uint8Array(5e6), 'b.txt': strToU8('b') }))
    // Limits wide enough for this archive, of which each case narrows one: 5,000,000 bytes against
    // 4,000,000, then two entries against one.
    const unpack = (limits: object) => unzipArchive(file('bomb.zip'), file('bomb'), { bytes: 1e9, files: 9, ...limits })
    await expect(unpack({ bytes: 4e6 })).rejects.toThrow('too much')
    await expect(unpack({ files: 1 })).rejects.toThrow('too many')
    expect(existsSync(file('bomb'))).toBe(false)
    // With the wide limits the same archive unpacks, so the refusals came from the limits and not
    // from the file.
    await unpack({})
  })

  test('a folder goes into an archive and comes back', async () => {
    mkdirSync(file('task/ink'), { recursive: true })
    // 200,000 bytes take several reads, so the entry is packed and unpacked in more than one
    // chunk.
    writeFileSync(file('task/a.gc'), 'G0'.repeat(100_000))
    // An empty file yields no chunk when read and must still get its entry.
    writeFileSync(file('task/ink/b.txt'), '')
    expect(await call('zipDir', 'task', 'all.zip')).toBe(true)
    // Without a folder the target is named like the archive, and the answer is a page path.
    expect(await call('unzipFile', `${root}/all.zip`)).toBe(toPagePath(`${root}/all`))
    expect(readFileSync(file('all/a.gc'), 'utf8')).toBe('G0'.repeat(100_000))
    expect(readFileSync(file('all/ink/b.txt'), 'utf8')).toBe('')

    await call('zipFiles', ['task/ink/b.txt', 'bad.zip', 'task/a.gc'], 'task/job.zip')
    // `ink/b.txt` lies below the archive's folder and keeps its place; `bad.zip` lies above it and
    // keeps only its name.
    expect(Object.keys(unzipSync(readFileSync(file('task/job.zip'))))).toEqual(['ink/b.txt', 'bad.zip', 'a.gc'])
  })

  test('a tar archive holds plain names in the given order', async () => {
    // Uses the `task` folder that the test before has made.
    await call('createTarFile', ['ink/b.txt', 'a.gc'], 'task', 'job.tar')
    const names: string[] = []
    const reader = extract()
    reader.end(readFileSync(file('job.tar')))
    for await (const entry of reader) {
      names.push(`${entry.header.name} ${entry.header.size}`)
      // The content must be drained, or the reader never comes to the next entry.
      entry.resume()
    }
    expect(names).toEqual(['b.txt 0', 'a.gc 200000'])
    await expect(call('createTarFile', ['missing'], 'task', 'job.tar')).rejects.toThrow()
    // The failed attempt asked for the same archive, so its size shows that the earlier one is
    // still there.
    expect(readFileSync(file('job.tar')).length).toBeGreaterThan(200_000)
  })
})

describe('projects', () => {
  // Puts a file into the temp folder, where a save expects to find its source. The random name
  // keeps two saves apart.
  const stage = (text: string) => {
    const path = file('temporary', `${Math.random()}.lmr`)
    writeFileSync(path, text)
    return path
  }

  test('are kept, saved again in place, copied, renamed and deleted', async () => {
    const cover = stage('data:image/png;base64,AAAA')
    const { fileId } = await call('saveLmrFromPath', 'Box', stage('one'), '', cover, 'TK2')
    // With the id given, the project is saved over the first one; the empty cover is why `shot` is
    // empty below.
    await call('saveLmrFromPath', 'Box', stage('two'), fileId, '', 'TK2')
    const copy = await call('copyLMR', fileId)
    await call('renameLMR', fileId, 'Case')
    const all = await call('getAllLmrFile')
    // The copy was made before the renaming, so it is named after `Box`. Both hold `two`, hence 3
    // bytes each; sorting makes the order of the list irrelevant.
    expect(all.map(({ name, fileSize }: any) => `${name} ${fileSize}`).sort()).toEqual(['Box(1) 3', 'Case 3'])
    const info = await call('getLmrFileInfo', fileId)
    expect(info).toMatchObject({ fileId, name: 'Case', shot: '', extId: 'TK2' })
    expect(readFileSync(fromPage(info.path), 'utf8')).toBe('two')
    await call('deleteLMR', copy.fileId)
    expect(await call('getLmrFileInfo', copy.fileId)).toBeNull()
    // Asking about a deleted project gives null, but changing it is an error.
    await expect(call('renameLMR', copy.fileId, 'x')).rejects.toThrow('no such project')
  })

  test('a list lacks only what is gone', async () => {
    const save = async (name: string) => (await call('saveLmrFromPath', name, stage(name), '', '', '')).fileId
    const lost = await save('lost')
    await save('kept')
    // Removed behind the host's back: the project's folder stays, but its content is gone.
    rmSync(file('projects/local', lost, 'project.lmr'))
    const names = (await call('getAllLmrFile')).map(({ name }: any) => name)
    expect(names).toContain('kept')
    expect(names).not.toContain('lost')
  })

  test('that are open survive a restart with their order and their pages', async () => {
    // The id '-1' opens a new project, while an id from an earlier answer saves over that one.
    const save = (name: string, tempFileId = '-1') =>
      call('saveTempLmrFromPath', name, stage(name), '-1', '', 'TK1', 'TK1-1', tempFileId, '10')
    const first = await save('first')
    const second = await save('second')
    expect((await save('first again', first.tempFileId)).tempFileId).toBe(first.tempFileId)
    // The page's id holds a slash, which must not keep the picture from being stored and found
    // again.
    await call('saveMultiCanvasShotImg', first.tempFileId, 'page/1', 'data:picture')
    const shot = await call('getMultiCanvasShotImgPath', first.tempFileId, 'page/1')
    expect(readFileSync(fromPage(shot), 'utf8')).toBe('data:picture')
    const listed = await call('getAllTempLmrFile')
    // Saving `first` again keeps its place ahead of `second`.
    expect(listed.map(({ name }: any) => name)).toEqual(['first again', 'second'])
    expect(listed[1]).toMatchObject({ fileId: '-1', extInstanceId: 'TK1-1', power: '10', path: second.path })
    // Cut off in the middle, so it cannot be parsed, and the fallback given to the shelf below
    // must supply the name `lost`.
    writeFileSync(file('projects/open', second.tempFileId, 'info.json'), '{"na')
    mkdirSync(file('projects/open/half-removed'))
    // Has its details but no project file, so it must not be listed.
    writeFileSync(file('projects/open/half-removed/info.json'), '{"name": "gone"}')
    // A second shelf on the same folder knows only what is on the disk, as after a restart.
    const readAgain = new ProjectShelf(
      file('projects/open'),
      () => false,
      () => ({ name: 'lost' }),
    )
    expect(readAgain.list().map(([id, { name }]) => [id, name])).toEqual(
      expect.arrayContaining([
        [first.tempFileId, 'first again'],
        [second.tempFileId, 'lost'],
      ]),
    )
    // The check above permits extra entries; this one makes sure that the half-removed folder is
    // not among them.
    expect(readAgain.list()).toHaveLength(2)
    await call('deleteTempLMR', second.tempFileId)
    // Removed by hand, because the folder is expected to be empty at the end.
    rmSync(file('projects/open/half-removed'), { recursive: true })
    await call('deleteAllTempLmrFile')
    expect(await call('getAllTempLmrFile')).toEqual([])
    expect(readdirSync(file('projects/open'))).toEqual([])
  })
})

test('a program that is written in pieces replaces the old one only with its last piece', async () => {
  // The last piece is empty: it adds no text and only gives the file its name.
  for (const [text, isLast] of [
    ['G0\n', false],
    ['G1\n', false],
    ['', true],
  ])
    await call('writeGCode', 'import.txt', text, isLast)
  // Starts a second run that has not ended when the file is read, so the old program must still be
  // there.
  await call('writeGCode', 'import.txt', 'given up', false)
  expect(readFileSync(file('import.txt'), 'utf8')).toBe('G0\nG1\n')
  // Else the folder could not be removed on Windows.
  await call('writeGCode', 'import.txt', '', true)
})

test('the calibration job can be turned into a program', async () => {
  // The power comes as text here, which the method turns into a number.
  const job = await call('configureCorrectGcodeManifest', { power: '10', focalLen: 18, offsetX: 2, offsetY: 0 })
  const outputFile = file(job.relateGcodePath)
  await generateGcode({ inputDir: file(job.relateOriginalDataFoler), outputFile, manifestName: job.manifestName })
  const program = readFileSync(outputFile, 'utf8')
  expect(program).toContain('G0 Z18')
  // Four crosses of two strokes each make at least 8 cutting moves.
  expect(program.match(/^G1 /gm)!.length).toBeGreaterThanOrEqual(8)
})

test('a folder is emptied, the data folder never', async () => {
  mkdirSync(file('temporary/canvasSource/a'), { recursive: true })
  // The type 'temporary' puts the folder below the temp folder, and the slashes around its name do
  // no harm.
  await call('deleteDictory', 'temporary', '/canvasSource/')
  expect(readdirSync(file('temporary/canvasSource'))).toEqual([])
  // Both ways of clearing a folder must refuse the root.
  for (const method of ['emptyDirSync', 'delete']) await expect(call(method, root)).rejects.toThrow('stays')
})

describe('transfers', () => {
  let server: Server
  let address: string
  // Uploads are noted in the order they arrive, and the list is not cleared, so its indexes run on
  // through the test.
  const received: { url: string; length: string; type: string; body: string }[] = []
  beforeAll(async () => {
    server = createServer(async (request, response) => {
      // Promises a million bytes, sends five and stays open, so a download can be cancelled while
      // it runs.
      if (request.url === '/endless') return void response.writeHead(200, { 'content-length': 1e6 }).write('begin')
      // Never answers, which keeps an upload waiting until another takes its place.
      if (request.url === '/silent') return
      if (request.url === '/moved') return void response.writeHead(302, { location: '/package' }).end()
      if (request.url === '/away') return void response.writeHead(302, { location: 'http://example.com/x' }).end()
      if (request.url === '/package') return void response.end('package')
      let body = ''
      for await (const chunk of request) body += chunk
      const { 'content-length': length, 'content-type': type } = request.headers
      received.push({ url: request.url!, length: length!, type: type!, body })
      response.end(request.url === '/number' ? '0' : '{"result":"ok"}')
    })
    // Port 0 lets the system pick a free one, which is read back for the address.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
    address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  })
  afterAll(() => {
    // The endless and the silent request are still open and would keep the server from closing.
    server.closeAllConnections()
    server.close()
  })

  const ended = (eventName: string, isEnd: (data: any) => boolean) =>
    vi.waitFor(() => {
      // Looks from the oldest event on, so the list must be cleared before waiting for the same
      // kind of end again.
      const event = host.events.find((each) => each.eventName === eventName && isEnd(each.data))
      if (!event) throw new Error(`no end of ${eventName}`)
      return event.data
    })

  test('a program is sent with head and tail and its true length, and ends with the machine’s answer', async () => {
    writeFileSync(file('job.gc'), 'G1 X1\n')
    for (const [path, answer] of [
      ['/plain', '{"result":"ok"}'],
      ['/number', '"0"'],
    ]) {
      await call('uploadGcode', address + path, 'head\n', 'tail', 'job.gc', false, 'text/plain')
      expect(await ended('uploadGcode', (data) => typeof data === 'string' && data === answer)).toBe(answer)
    }
    // 5 bytes of head, 6 of program and 4 of tail make 15.
    expect(received[0]).toMatchObject({ length: '15', type: 'text/plain', body: 'head\nG1 X1\ntail' })
    host.events.length = 0
    await call('uploadGcode', address + '/form', 'head\n', 'tail', 'job.gc', true)
    await ended('uploadGcode', (data) => typeof data === 'string')
    // Index 2, after the uploads to `/plain` and `/number`.
    expect(received[2].type).toContain('multipart/form-data')
    expect(received[2].body).toMatch(/name="file"; filename="job.gc"[^]*\r\n\r\nhead\nG1 X1\ntail\r\n--/)
    host.events.length = 0
    // Nothing is expected to listen on port 1, so the connection fails and the code is negative.
    await call('uploadGcode', 'http://127.0.0.1:1/', '', '', 'job.gc', false)
    expect(await ended('uploadGcode', (data) => data < 0)).toBe(-2)

    host.events.length = 0
    // Left without an answer, so the next upload replaces it while it is still running.
    await call('uploadGcode', address + '/silent', '', '', 'job.gc', false)
    await call('uploadGcode', address + '/plain', '', '', 'job.gc', false)
    await ended('uploadGcode', (data) => typeof data === 'string')
    // The replaced upload must not report a failure, which the page would take for that of its
    // successor.
    expect(host.events.filter(({ data }) => data < 0)).toEqual([])
  })

  test('downloads keep the old file until they are complete, and only trusted sources count', async () => {
    writeFileSync(file('old.ext'), 'old')
    const download = (path: string, taskId: string) => call('downloadFile', address + path, 'old.ext', taskId)
    // Code 0 marks progress, so any other code is the end. The task's id keeps the downloads
    // apart.
    const end = (taskId: string) => ended('downloadFile', (data) => data.taskId === taskId && data.code !== 0)

    expect(await download('/endless', 'endless')).toBe(true)
    // Waits for a first event, so that the cancelling meets a download already under way.
    await ended('downloadFile', (data) => data.taskId === 'endless')
    await call('cancelDownloadFile', 'endless')
    expect(await end('endless')).toMatchObject({ code: -3 })
    await download('/away', 'away')
    // A redirect to another host is refused, while the one within the same server below is
    // followed.
    expect(await end('away')).toMatchObject({ code: -1 })
    // Neither the cancelled nor the refused download has touched the old file.
    expect(readFileSync(file('old.ext'), 'utf8')).toBe('old')
    await download('/moved', 'moved')
    expect(await end('moved')).toMatchObject({ code: 1, path: toPagePath(file('old.ext')) })
    expect(readFileSync(file('old.ext'), 'utf8')).toBe('package')
    // Refused at once with false, instead of by a later event.
    expect(await call('downloadFile', 'http://example.com/x', 'old.ext', 'plain')).toBe(false)
  })
})

test('a damaged device file is set aside, and a missing one is empty', async () => {
  expect(await call('readDeviceData', 'device_list.json')).toBeNull()
  // The text comes first and the path second; the JSON is cut off on purpose.
  await call('writeDeviceData', '{"TK1":', 'device_list.json')
  expect(await call('readDeviceData', 'device_list.json')).toBeNull()
  // The damaged text is kept whole under the new name, with `.bad` set before the extension.
  expect(readFileSync(file('device_list.bad.json'), 'utf8')).toBe('{"TK1":')
})

/*
 * Runs the job methods with real processes, whose worker is a short script written into the test
 * folder. The manifest name or id decides how that script behaves, so a test can catch a job
 * halfway, let it fail or let it finish. What counts is which files are left in the task folder
 * afterwards. Every test begins with the finished program "last" in place.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { KitProcesses } from '../../kit/processes'
import { createTestContext } from '../test-context'
import { jobMethods } from './jobs'
import type { Kit } from './kit'
import { KitPaths } from './paths'
import { Unfinished } from './unfinished'

const { context, remove } = createTestContext()
const { root, temp } = context.folders
const folder = join(root, 'task')

/** Writes the first half of what it is asked for; jobs called "slow" never get farther, those called "bad" fail. */
const WORKER = `
const { mkdirSync, writeFileSync } = require('node:fs')
process.on('message', ({ args: [{ manifestName, id = manifestName, outputFile, previewFile, outputDir, folder }] }) => {
  for (const file of [outputFile, previewFile]) if (file) writeFileSync(file, id)
  for (const [place, name] of [[outputDir, '0.mbd'], [folder, id + '-1.png']]) if (place) {
    mkdirSync(place, { recursive: true })
    writeFileSync(place + '/' + name, id)
  }
  if (id !== 'slow') process.send(id === 'bad' ? { error: 'no path', isJobError: true } : {})
})`
mkdirSync(folder, { recursive: true })
writeFileSync(join(root, 'worker.cjs'), WORKER)
const processes = new KitProcesses(join(root, 'worker.cjs'))
const kit = { processes, paths: new KitPaths(context), temp, unfinished: new Unfinished() }
const { genGCode, genGCodeCancel, inkJetMdb, sliceImage } = jobMethods(kit as unknown as Kit)
afterAll(async () => {
  await processes.close()
  remove()
})

/**
 * Sorted and with subfolders, so that the patterns below may rely on the order of names.
 */
const names = () => readdirSync(folder, { recursive: true }).map(String).sort()
const generate = (manifest: string) =>
  genGCode('task', 'task/gcode.txt', 'genGCodeSync', manifest, 1, 'task/preview.txt')
/**
 * The script writes its files before it would answer, so their appearance shows that a slow job
 * has got halfway.
 */
const halfWritten = (part: RegExp) => vi.waitFor(() => expect(names().join()).toMatch(part), 10_000)

// The exact list also proves that a finished job leaves no partial files beside its results.
beforeEach(async () => {
  expect(await generate('last')).toMatchObject({ code: 0 })
  expect(names()).toEqual(['gcode.txt', 'preview.txt'])
})

test('a program takes the place of one that is still being written', async () => {
  const overtaken = expect(generate('slow')).rejects.toThrow('cancelled')
  await halfWritten(/gcode.txt.*part/)
  // The program "last" is gone as soon as the new job starts, not when it ends.
  expect(existsSync(join(folder, 'gcode.txt'))).toBe(false)
  await generate('new')
  await overtaken
  expect(names()).toEqual(['gcode.txt', 'preview.txt'])
  expect(readFileSync(join(folder, 'gcode.txt'), 'utf8')).toBe('new')
})

test('a refused job leaves nothing, not even the last program', async () => {
  // An error marked as the job's own comes back as a code; the call does not reject.
  expect(await generate('bad')).toEqual({ code: -1, msg: 'no path' })
  expect(names()).toEqual([])
})

test('nothing is left of programs, print data and layers that are stopped', async () => {
  // Three kinds of output: single files, a folder of print data, and layers known by folder and
  // id. The slash in "/slow" is stripped by the method.
  const stopped = [
    generate('slow'),
    inkJetMdb('task', 'task/ink', '/slow'),
    sliceImage(3, 'task/depths.png', 'task/layers', 'slow'),
  ].map((making) => expect(making).rejects.toThrow('cancelled'))
  // Matches across the joined list, which works because gcode, ink and layers sort in this order.
  await halfWritten(/gcode.txt.*part.*0\.mbd.*slow-1\.png/)
  // Named by its place, only the slicing stops; the program's partial file must still be there two
  // lines on.
  await genGCodeCancel('task/layers/slow')
  await stopped[2]
  expect(names().join()).toMatch(/gcode.txt.*part/)
  await genGCodeCancel()
  await Promise.all(stopped)
  // Names without a dot are passed over, so a bare folder such as "layers" may remain.
  expect(names().filter((name) => /\./.test(name))).toEqual([])
})

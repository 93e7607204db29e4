import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renameOver, replaceFile } from './replace-file'

// Only Windows refuses to replace files that are open, so its refusals are played here.
const refusals = vi.hoisted((): string[] => [])
vi.mock('node:fs', async (importOriginal) => {
  const fs = await importOriginal<typeof import('node:fs')>()
  const renameSync = (from: string, to: string) => {
    const code = refusals.shift()
    if (code) throw Object.assign(new Error(code), { code })
    fs.renameSync(from, to)
  }
  return { ...fs, renameSync }
})

const folder = mkdtempSync(join(tmpdir(), 'lathmere-replace-'))
const file = join(folder, 'project.lmr')
const { platform } = process
const playSystem = (value: string) => Object.defineProperty(process, 'platform', { value })

beforeEach(() => {
  writeFileSync(file, 'old')
  playSystem('win32')
})
afterEach(() => {
  refusals.length = 0
  playSystem(platform)
})
afterAll(() => rmSync(folder, { recursive: true }))

test('on Windows a file that is being read is replaced when it is closed, and the newest one stays', async () => {
  refusals.push('EPERM', 'EBUSY', 'EACCES')
  const newer = ['first', 'second', 'third'].map((text) => join(folder, text))
  for (const part of newer) writeFileSync(part, part)
  await Promise.all(newer.map((part) => renameOver(part, file)))
  expect(refusals).toEqual([])
  expect(readFileSync(file, 'utf8')).toBe(newer[2])
})

test('what nobody wants any more takes no place', async () => {
  writeFileSync(join(folder, 'late'), 'late')
  refusals.push('EPERM')
  let isWanted = true
  const renamed = renameOver(join(folder, 'late'), file, () => isWanted)
  isWanted = false
  await expect(renamed).rejects.toThrow('cancelled')
  expect(readFileSync(file, 'utf8')).toBe('old')
  rmSync(join(folder, 'late'))
})

test.each([
  ['win32', 'ENOENT'],
  ['linux', 'EPERM'],
])('other refusals are told at once, and leave the old file: %s, %s', async (system, code) => {
  playSystem(system)
  refusals.push(code)
  await expect(replaceFile(file, 'new')).rejects.toThrow(code)
  expect(readFileSync(file, 'utf8')).toBe('old')
  expect(readdirSync(folder)).toEqual(['project.lmr'])
})

import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { getPathBBox } from '@/geometry/path/bounds'
import { checkTabs, closeDrawing, dilateDrawing } from './drawings'

const folder = mkdtempSync(join(tmpdir(), 'lathmere-drawings-'))
afterAll(() => rmSync(folder, { recursive: true }))
const file = (name: string, d = '') => {
  if (d) writeFileSync(join(folder, name), `<svg><path fill="none" d="${d}"/></svg>`)
  return join(folder, name)
}
const pathOf = (path: string) => /d="([^"]*)"/.exec(readFileSync(path, 'utf8'))![1]

test('an outline grows in its own file, its holes shrink, open lines stay', async () => {
  const path = file('a.svg', 'M0 0H20V20H0ZM5 5V15H15V5ZM30 0L40 0')
  await dilateDrawing(path, 1, path)
  const parts = pathOf(path).split(/(?=M)/)
  const sizes = parts.map((part) => Math.round(getPathBBox(part).width * 100) / 100)
  expect(sizes.sort((a, b) => a - b)).toEqual([8, 10, 22])
  const before = readFileSync(path, 'utf8')
  await expect(dilateDrawing(file('b.svg', 'M0 0H2V2H0Z'), -1.5, path)).rejects.toThrow('nothing is left')
  expect(readFileSync(path, 'utf8')).toBe(before)
})

test('a closed drawing lies beside its source', async () => {
  const result = await closeDrawing(file('c.svg', 'M0 0L5 0L5 5L0.004 0'), 0.01)
  expect(pathOf(result)).toMatch(/Z$/)
  expect(readdirSync(folder).filter((name) => name.endsWith('.part'))).toEqual([])
})

test.each([
  [{ tabType: 'TabNum', tabNumber: 4, tabSize: 5 }, true],
  [{ tabType: 'TabNum', tabNumber: 9, tabSize: 5 }, false],
  [{ tabType: 'TabDist', tabDist: 10, tabSize: 2 }, true],
])('tabs %o fit on 40 mm: %s', (tabs, fits) => {
  file('d.svg', 'M0 0H10V10H0Z')
  writeFileSync(file('break-point.json'), JSON.stringify([{ id: 'd', ...tabs }]))
  expect(checkTabs(folder, 'break-point.json')).toBe(fits)
})

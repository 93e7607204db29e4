// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { mapReplacer } from '@/common/map-json'
import { writeInParts } from './write-in-parts'

test('a project is written element by element, with every picture on its own, as one text would be', async () => {
  const photo = { id: 'a', type: 'BITMAP', base64: 'data:image/png;base64,AAAA', left: undefined }
  const words = { id: 'b', text: 'a "base64" and \\ a <<<mark>>>', base64: '' }
  const data = new Map([['page', { mode: 'PLANE', displays: new Map([['a', { data: new Map([['speed', 5]]) }]]) }]])
  const project = {
    canvas: [{ displays: [photo, words, undefined, { displays: [photo] }] }, { displays: [] }, {}],
    device: { data, materialList: [] },
  }
  const parts = await writeInParts(project)
  expect(parts.join('')).toBe(JSON.stringify(project, mapReplacer))
  expect(parts.filter((part) => part === photo.base64)).toHaveLength(2)
})

test('a page that was put away is written at once: its timers hardly run', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  let time = 0
  vi.spyOn(performance, 'now').mockImplementation(() => {
    time += 1000
    return time
  })
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  expect(await writeInParts({ displays: [1, 2] })).toEqual(['{"displays":[1,2]}'])
})

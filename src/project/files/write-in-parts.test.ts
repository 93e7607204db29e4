import { expect, test } from 'vitest'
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

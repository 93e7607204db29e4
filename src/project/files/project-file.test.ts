// @vitest-environment jsdom
import { afterAll, expect, test, vi } from 'vitest'
import { setLayout } from '@/kit'
import { readProject } from './project-file'

const hidden = { visible: false, visibleState: false, enableTransform: false, lockState: true }
const project = {
  canvasId: 'page',
  canvas: [
    {
      id: 'page',
      displays: [{ id: 'alone', layerTag: '#000', ...hidden }],
      layerData: { '#000': { visible: true } },
      groupData: { group: { visible: false, enableTransform: false } },
    },
  ],
}
vi.mock('@/app/files/file-helper', () => ({ fileHelper: { readText: async () => JSON.stringify(project) } }))
afterAll(() => setLayout())

test.each([
  ['pad', false],
  ['phone', true],
] as const)('on a %s, what was hidden one by one is shown: %s; no lock stays', async (layout, visible) => {
  setLayout(layout)
  const [{ displays, groupData }] = (await readProject('file')).canvas
  expect(displays).toMatchObject([{ visible, visibleState: visible, enableTransform: true, lockState: false }])
  expect(groupData).toEqual({ group: { visible, enableTransform: true } })
})

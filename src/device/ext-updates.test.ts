import { expect, test, vi } from 'vitest'
import { ExtUpdates } from './ext-updates'

vi.mock('@/app/services/de-api', () => ({ DeApi: {} }))

test('only packages of known models are opened, by the names that they are given out with', () => {
  const table = ['TK1', 'QX405']
  const manager = { entryOf: (name: string) => table.find((extId) => extId === name) }
  const updates = new ExtUpdates(manager as never, {} as never)
  const modelOf = (path: string) => {
    try {
      return updates.modelOfFile(path)
    } catch (error) {
      return (error as Error).message
    }
  }
  expect(['/a/TK1-V1.2.0.ext', 'QX405-V1.2.0-beta.ext'].map(modelOf)).toEqual(table)
  const refused = ['TK1.ext', 'TK1-1.2.ext', '..-V1.0.ext', 'temp-V1.0.ext', 'TK1-V1.0.zip', '-V1.ext']
  expect(new Set(refused.map(modelOf))).toEqual(new Set(['扩展名称不合法']))
})

import { expect, test } from 'vitest'
import type { Machine } from '../../machine/machine'
import { createTestApp } from '../../machine/test-app'
import { cleanName, renameMachine } from './rename'

test('a machine gets a name that it can keep, or keeps its own', async () => {
  expect(cleanName('My 😀 engraver in the cellar')).toBe('My  engraver in')
  expect(cleanName('The "old" one')).toBe('The old one')
  const { app, told } = createTestApp({ closeConnection: () => told.push('closed') })
  let name = 'Old'
  const machine = {
    app,
    model: { checks: { change: [] } },
    info: { name, status: 'IDLE' },
    update: () => undefined,
    driver: {
      rename: async (next: string) => {
        name = next
      },
    },
  } as unknown as Machine
  await renameMachine(machine, ' 😀 ')
  await renameMachine(machine, 'Old', async () => true)
  await renameMachine(machine, 'New', async () => false)
  expect(name).toBe('Old')
  expect(told).toEqual(['device.setting.name_is_empty'])
  const atWork = { ...machine, info: { name, status: 'START_PROCESS' } } as unknown as Machine
  await renameMachine(atWork, 'New', async () => true)
  expect(name).toBe('Old')
  expect(told.pop()).toBe('device.process.device_is_working')
  await renameMachine(machine, 'New', async () => true)
  expect(name).toBe('New')
  expect(told[1]).toBe('closed')
  await renameMachine(atWork, 'Newer')
  expect(name).toBe('Newer')
})

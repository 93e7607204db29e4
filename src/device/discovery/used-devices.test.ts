import { expect, test, vi } from 'vitest'
import { mergeUsedDevice, UsedDeviceFile } from './used-devices'

test.each([
  ['a met machine takes over what was known of its model', { TK1: { instanceId: 'TK1', name: 'a' } }, 'TK1:ABC', 'a'],
  ['a model gives way to its machine', { 'TK1:ABC': { instanceId: 'TK1:ABC' } }, 'TK1', undefined],
  ['a record without a model is dropped', {}, ':ABC', undefined],
])('%s', (_, devices, instanceId, name) => {
  const merged = mergeUsedDevice(devices, { instanceId, power: 10 })
  expect(merged).toEqual(name && { [instanceId]: { instanceId, name, power: 10 } })
})

test('overlapping changes all arrive; a file that cannot be read is never written over', async () => {
  let text = '{}'
  const files = {
    readDeviceData: vi.fn(async () => JSON.parse(text)),
    writeDeviceData: vi.fn(async (next: string) => {
      text = next
    }),
  }
  const file = new UsedDeviceFile(files)
  const machines = ['TK1:A', 'TK1:B', 'TK2:C']
  await Promise.all(machines.map((instanceId) => file.addDevice({ instanceId })))
  expect(Object.keys(JSON.parse(text))).toEqual(machines)

  files.writeDeviceData.mockClear()
  files.readDeviceData.mockRejectedValueOnce(new Error('busy'))
  await expect(file.addDevice({ instanceId: 'TK1:D' })).rejects.toThrow('busy')
  expect(files.writeDeviceData).not.toHaveBeenCalled()
  expect(Object.keys(await file.removeDevice('TK1:A'))).toEqual(['TK1:B', 'TK2:C'])
})

import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Accessories } from '../../../machines/accessories/accessories'
import { startBz1Device } from '../../../machines/bz1/bz1-device'
import { createTestPage, type TestPage } from '../test-page'
import { model } from './model'

// Machines and their boards take their time, of which a test has less.
vi.mock('@lathmere/common', async (load) => {
  const common = await load<typeof import('@lathmere/common')>()
  return { ...common, sleep: (ms: number) => common.sleep(ms / 20) }
})

let testPage: TestPage
beforeEach(async () => {
  vi.stubGlobal('localStorage', { getItem: () => null })
  testPage = await createTestPage()
})
afterEach(async () => {
  vi.unstubAllGlobals()
  await testPage.close()
})

const FILE = 'firmware.bin'

test.each([
  ['over the network', false],
  ['by cable', true],
])('each board is brought its own firmware %s, and one that fails is named', async (_name, isCabled) => {
  const accessories = new Accessories()
  const simulated = await startBz1Device({ address: `${testPage.block}.2`, timeFactor: Infinity, accessories })
  testPage.atEnd(() => simulated.close())
  const { machine: device, panelUrl } = simulated
  const { machine } = testPage.create(model)
  await testPage.attach(machine, await (isCabled ? testPage.cable() : testPage.lineTo(device.address)))
  await testPage.files.write(FILE, '{"version": "40.32.020.2025"}')
  const progress: number[] = []
  const install = (
    id: string,
    { signal } = new AbortController(),
    onProgress: (share: number) => void = (share) => progress.push(share),
  ) =>
    machine.driver!.install!({ id, version: '40.213.007', files: [{ path: FILE, md5: 'x' }] } as never, {
      signal,
      onProgress,
    })

  // Who cancels while the machine still stores the file can begin anew at once.
  const early = new AbortController()
  const cancelledEarly = install('lmr-tk5-0x20', early, (share) => share === 0.5 && early.abort())
  await expect(cancelledEarly).rejects.toThrow('aborted')

  // A user who cancels while the file rests with the machine keeps the old firmware.
  const over = new AbortController()
  const cancelled = install('lmr-tk5-0x20', over)
  await expect.poll(() => progress.at(-1), { interval: 5 }).toBe(0.5)
  over.abort()
  await expect(cancelled).rejects.toThrow('aborted')
  expect(device.version).toBe('40.32.013.2025')

  await install('lmr-tk5-0x20')
  expect(device.version).toBe('40.32.020.2025')
  expect(progress.at(-1)).toBe(1)
  expect(await machine.driver!.readVersion()).toMatchObject([
    { contentId: 'lmr-tk5-0x20', contentVersion: '40.32.020.2025' },
    { contentVersion: '40.32.013.2122' },
    { contentVersion: '40.32.013.2224' },
  ])

  await fetch(new URL('control', panelUrl), {
    method: 'POST',
    body: JSON.stringify({ action: 'board', value: 'laser' }),
  })
  await expect(install('lmr-tk5-0x21')).rejects.toThrow('board laser: A3')

  // What is plugged in, or linked by radio, gets its firmware through the machine.
  accessories.fan.isPaired = true
  await testPage.files.write(FILE, '{"version": "40.213.007"}')
  await install('lmr-ductFan-firmware')
  expect(accessories.fan.version).toBe('V40.213.007 4622')
  expect(await machine.driver!.readVersion()).toContainEqual({
    contentId: 'lmr-ductFan-firmware',
    contentVersion: '40.213.007',
  })
  device.pumps.old = '40.208.001.3D28'
  await testPage.files.write(FILE, '{"version": "40.208.002.3D28"}')
  await install('lmr-airpump1.0-firmware')
  expect(device.pumps.old).toBe('40.208.002.3D28')
  expect(await machine.driver!.readVersion()).toContainEqual({
    contentId: 'lmr-airpump1.0-firmware',
    contentVersion: '40.208.002.3D28',
  })
})

import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { checkFirmware, firmwareOffer, messageServices, type Machine } from '@lathmere/framework'
import { updateFirmware } from '@/extension-framework/firmware/update'
import { startFlatbedDevice } from '../../../machines/flatbed/flatbed-device'
import { createTestPage, type TestPage } from '../test-page'
import { FIRMWARE_ID } from './firmware'
import { model } from '.'

let testPage: TestPage
beforeEach(async () => {
  messageServices.showAlarms = messageServices.offerFirmware = () => undefined
  testPage = await createTestPage()
  vi.stubGlobal('localStorage', { getItem: () => null })
})
afterEach(async () => {
  vi.unstubAllGlobals()
  await testPage.close()
})

const VERSION = '40.18.020'
const FILES: Record<string, string> = { package: `{"version": "${VERSION}"}`, script: 'install --all' }
const md5 = (data: string | Buffer) => createHash('md5').update(data).digest('hex')

test.each([
  ['has all its parts', { motion: VERSION }, 'success'],
  ['has a part of another version', { motion: '40.18.019' }, 'failed'],
])('a machine that %s after its update: %s', async (_, extra, end) => {
  const simulated = await startFlatbedDevice({ model: 'NL1', address: `${testPage.block}.2`, timeFactor: Infinity })
  testPage.atEnd(() => simulated.close())
  const { address } = simulated.machine
  const local = (path: string) => join(testPage.context.folders.root, path)
  const files = {
    ...testPage.files,
    getPath: (path: string) => path,
    removeSync: testPage.files.emptyAppDirSync,
    readBlob: async (path: string) => new Blob([readFileSync(local(path))]),
    calculateMd5: async (path: string) => md5(readFileSync(local(path))),
    async downloadFile(url: string, { pathToSave }: { pathToSave: string }) {
      await testPage.files.write(pathToSave, FILES[url])
      return pathToSave
    },
  }
  const contents = Object.entries(FILES).map(([url, text]) => ({
    url,
    name: url,
    md5: md5(text),
    fileSize: text.length,
  }))
  const attach = async (machine: Machine) => testPage.attach(machine, await testPage.lineTo(address))
  let isComing = false
  const { machine } = testPage.create(
    { ...model, firmware: { settling: { delay: 300, tries: 50, pause: 100 } } },
    {
      files,
      request: async () => ({ id: FIRMWARE_ID, version: VERSION, advice: 0, extra, contents }),
      refresh: async () => undefined,
      reconnect(lost: Machine) {
        if (isComing || simulated.machine.state === 'off') return
        isComing = true
        void attach(lost).finally(() => {
          isComing = false
        })
      },
    },
  )
  await attach(machine)
  expect(await checkFirmware(machine)).toBe(true)
  await updateFirmware(machine)
  expect(simulated.machine.version).toEqual(VERSION)
  expect(firmwareOffer(machine)!.step).toEqual(end)
})

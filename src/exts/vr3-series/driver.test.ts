import { afterEach, beforeEach, expect, test } from 'vitest'
import { tellNetwork } from '@/extension-framework'
import { startVr3Device, type Vr3Device } from '../../../machines/vr/vr3-device'
import { createTestPage, type TestPage } from '../test-page'
import { model } from '../VR3'

let testPage: TestPage
let device: Vr3Device
beforeEach(async () => {
  testPage = await createTestPage()
  device = await startVr3Device({ model: 'VR3', address: `${testPage.block}.2`, timeFactor: Infinity })
  testPage.atEnd(() => device.close())
})
afterEach(() => testPage.close())

test('a new machine is told its home network', async () => {
  async function request({ url, method, params, headers, data }: any) {
    const query = new URLSearchParams(params)
    const body = typeof data === 'string' ? data : JSON.stringify(data)
    const reply = await fetch(`http://${device.machine.address}:8080${url}?${query}`, { method, headers, body })
    const answer: any = await reply.json()
    return answer.code ? Promise.reject(answer) : answer.data
  }
  const app = { request, log: console } as any
  expect(await tellNetwork(app, model.traits.wifiSetup, 'Home', 'secret words')).toBe(true)
  expect(device.machine.wifi).toEqual({ name: 'Home', password: 'secret words' })
})

test('a machine that lacks a setting is connected, and tells the others', async () => {
  device.machine.storeJob(() => ({ read: () => null }), 'a job')
  delete device.machine.settings.enablePreheat
  const { machine } = testPage.create(model)
  await testPage.attach(machine, await testPage.lineTo(device.machine.address))
  expect(machine.info).toMatchObject({ status: 'BEFORE_START', taskId: 'a job' })
})

test('a machine that is met asleep says so, and which firmware could be newer', async () => {
  device.machine.fallAsleep()
  const { machine } = testPage.create(model)
  await testPage.attach(machine, await testPage.lineTo(device.machine.address))
  expect(machine.info.status).toBe('SLEEP')
  expect(machine.info.packages).toEqual([{ contentId: 'lmr-vr3-firmware', contentVersion: device.machine.version }])
  expect((await machine.driver!.photo({})).size).toBeGreaterThan(0)
})

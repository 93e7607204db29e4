import { afterAll, beforeAll, expect, test } from 'vitest'
import { startApp, type App } from './harness'

let app: App
beforeAll(async () => {
  app = await startApp({ machines: ['TK1', 'TK2', 'TK3'], speed: 1000 })
  await app.page.waitForFunction('globalThis.DE?.deviceManager')
  await app.page.evaluate(() => localStorage.setItem('learningStatus', 'true'))
})
afterAll(() => app?.close())

const headOf = async (machine: number) =>
  (await (await fetch(new URL('state', app.machines[machine].panel))).json()).position.x

test('packages of several models work side by side, each with its own data and checks', async () => {
  const outcome = await app.page.evaluate(
    async (addresses) => {
      const { deviceManager, deviceService } = (globalThis as any).DE
      const exts: any[] = []
      for (const address of addresses)
        exts.push(await deviceManager.connectExt({ ...(await deviceService.getInfoByIp(address)), from: 'connect' }))
      await Promise.all(exts.map((ext) => ext.movingLaserHead({ direction: 'right', distance: 25 })))
      return exts.map((ext) => ({
        id: ext.id,
        connected: ext.connected,
        cross: [ext.deviceInfo.redCrossOffsetX, ext.deviceInfo.redCrossOffsetY],
        area: ext.getCurrentArea('LASER_PLANE').current.width,
        modes: ext.processingModes.length,
        needsKey: ext.lacksKey !== undefined && 'isUsbKeyLock' in ext,
      }))
    },
    app.machines.map(({ address }) => address),
  )
  const common = { connected: true, cross: [0, -21.8] }
  expect(outcome).toEqual([
    { ...common, id: 'TK1', area: 426, modes: 3, needsKey: false },
    { ...common, id: 'TK2', area: 424, modes: 4, needsKey: false },
    { ...common, id: 'TK3', area: 410.2, modes: 4, needsKey: true },
  ])
  expect(await Promise.all([0, 1, 2].map(headOf))).toEqual([241, 240, 238.5])
  expect(app.errors).toEqual([])
})

import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { afterEach, beforeEach, describe, expect, it } from 'vitest'
import { accessoryAddress } from '@/common/accessory-boards'
import { frameSubDeviceCommand } from '@/common/accessory-frame'
import { simulatedAccessories } from '@/common/simulation'
import { Accessories } from '../../machines/accessories/accessories'
import { startAccessories } from '../../machines/accessories/server'
import { replayProgram } from '../../machines/motion/replay'
import { TK_FAMILY } from '../../machines/tk/family'
import { startTkDevice } from '../../machines/tk/tk-device'
import { generateGcode } from '../kit/generate-gcode'
import { createBluetoothService } from './bluetooth'
import { calibrationMethods } from './files/calibration-job'
import { createLogService } from './log-file'
import { createMaterialService } from './materials'
import { createNativeService } from './native'
import { createPermissionService } from './permissions'
import { createTestContext } from './test-context'

let host: ReturnType<typeof createTestContext>
beforeEach(() => {
  host = createTestContext()
})
afterEach(() => host.remove())

describe('materials', () => {
  const material = (id: number, updatedAt: number, product: string, isCustom = false) => ({
    id,
    updatedAt,
    isCustom,
    machineParas: [{ deviceMode: { code: product } }],
  })
  const idsOf = (text: unknown) => JSON.parse(text as string).map(({ id }: { id: number }) => id)

  it('keeps them by kind and product, the last used first, over a restart', async () => {
    const { methods } = createMaterialService(host.context)
    await methods.addMaterial(JSON.stringify([material(1, 5, 'KTW2'), material(2, 5, 'PDX1'), material(3, 5, 'KTW2')]))
    await methods.addMaterial(JSON.stringify([material(4, 5, 'KTW2', true)]))
    await methods.updateUseTime(3)
    const restarted = createMaterialService(host.context).methods
    expect(idsOf(restarted.getMaterialByProductId('KTW2', false))).toEqual([3, 1])
    expect(idsOf(restarted.getMaterialByProductId('KTW2', true))).toEqual([4])
    await restarted.deleteAllMaterial(true)
    expect(restarted.getAllOfficeMaterialIdAndUpdateAt(true)).toEqual([])
    expect(restarted.getAllOfficeMaterialIdAndUpdateAt(false)).toHaveLength(3)
  })

  it('does not let an older record replace a newer one, nor a damaged file disappear', async () => {
    const { methods } = createMaterialService(host.context)
    await methods.addMaterial(JSON.stringify([material(1, 9, 'new')]))
    await methods.addMaterial(JSON.stringify([material(1, 3, 'old')]))
    expect(methods.getMaterialByMaterialId(1)).toMatchObject({ updatedAt: 9 })
    const file = join(host.context.folders.root, 'materials.json')
    writeFileSync(file, '[{"id": 1')
    expect(createMaterialService(host.context).methods.getMaterialByMaterialId(1)).toBeNull()
    expect(existsSync(file + '.bad')).toBe(true)
  })
})

it('photographs what a machine has burnt, to the scale of the bed', async () => {
  const device = await startTkDevice({ model: 'TK2', address: `${host.block}.2` })
  try {
    device.machine.picture.of('beam').burnLine(100_000, 50_000, 120_000, 50_000, 1000)
    device.machine.picture.of('beam').burnLine(100_000, 50_000, 100_000, 70_000, 1000)
    const { methods } = createNativeService(host.context)
    const take = (serial: string) => methods.takePicture(200, 100, 'TK2', 424, 348, [], serial) as Promise<any>
    await expect(take('another')).rejects.toThrow('no camera')
    const { imagePath, ...freePlace } = await take(device.machine.serialNumber)
    expect(freePlace).toEqual({ x: 95, y: 45 })
    expect(await sharp(imagePath).metadata()).toMatchObject({ width: 800, height: 400 })
    const cropped = (await createMaterialService(host.context).methods.cropImage(imagePath)) as string
    const { width = 0, height = 0 } = await sharp(cropped).metadata()
    expect(Math.abs(width - 80) + Math.abs(height - 80)).toBeLessThan(6)

    // Another work area shows what lay there then, not what lies there now.
    device.machine.picture.clear()
    const correct = (serial: string) => methods.correctPicture(150, 100, 'TK2', 424, 348, [], serial) as Promise<string>
    const again = sharp(await correct(device.machine.serialNumber))
    expect(await again.metadata()).toMatchObject({ width: 600, height: 400 })
    expect((await again.stats()).channels[0].min).toBeLessThan(200)
    expect(await correct('another')).toBe('')
  } finally {
    await device.close()
  }
})

it('films the marks of the calibration job, or asks for another film', async () => {
  const device = await startTkDevice({ model: 'TK2', address: `${host.block}.2` })
  const film = () => createNativeService(host.context).methods.startVideoRecordAndCorrect(device.machine.serialNumber)
  try {
    const { configureCorrectGcodeManifest } = calibrationMethods(host.context)
    const { relateOriginalDataFoler, relateGcodePath, manifestName } = (await configureCorrectGcodeManifest({
      power: 20,
      focalLen: 18,
      offsetX: 12,
      offsetY: -3,
    })) as Record<string, string>
    const outputFile = host.context.resolvePath(relateGcodePath, 'write')
    await generateGcode({
      inputDir: host.context.resolvePath(relateOriginalDataFoler, 'read'),
      outputFile,
      manifestName,
    })
    expect(await film()).toEqual({ code: 2 })
    const program = `M17 S1\nM205 X400 Y400\nM207 S1\n${readFileSync(outputFile, 'utf8')}`
    replayProgram(program, { family: TK_FAMILY, area: { width: 400, height: 400 }, marks: device.machine.picture })
    const { pointString, ...others } = (await film()) as { pointString: string }
    expect(others).toEqual({ code: 0, lensPosition: 0, intrinsicPath: '' })
    const seen = pointString.split(';').map((point) => point.split(',').map((value) => Math.round(Number(value) / 4)))
    expect(seen).toEqual([
      [38, 53],
      [238, 53],
      [38, 253],
      [238, 253],
    ])
  } finally {
    await device.close()
  }
})

it('logs without secrets and begins a new file in time', () => {
  const { methods } = createLogService(host.context)
  const log = (text: string) => methods.emitLog('LMR-APP', 'error', ['sign-in', { token: 'abc123', text }])
  for (const text of ['x'.repeat(2 * 1024 ** 2), 'in the new file']) log(text)
  const newest = readFileSync(join(methods.path() as string, 'lathmere.log'), 'utf8')
  expect(newest).toMatch(/^\S+ error LMR-APP sign-in .*"token":"\*\*\*".*new file/)
  expect(newest.trim().split('\n')).toHaveLength(1)
  const request = { headers: { Authorization: 'Bearer abc123' }, data: '{"password":"abc123","name":"Ann"}' }
  methods.emitLog('lmr-www', 'error', [{ message: 'refused', config: { url: '/login?token=abc123', ...request } }])
  const refused = readFileSync(join(methods.path() as string, 'lathmere.log'), 'utf8')
    .trim()
    .split('\n')[1]
  expect(refused).toContain('refused')
  expect(refused).toContain('Ann')
  expect(refused).not.toContain('abc123')
  methods.clear()
  expect(methods.size()).toBe(0)
})

it('grants what is still open when it is asked for, and nothing that was refused', () => {
  host.context.settings.set('permission.camera', 'ask')
  host.context.settings.set('permission.location', 'refused')
  const { methods } = createPermissionService(host.context)
  const asked = [
    methods.isGrantedCameraPermission(),
    methods.grantCameraPermission(),
    methods.isGrantedCameraPermission(),
  ]
  expect(asked).toEqual([false, true, true])
  expect(methods.grantLocationPermission()).toBe(false)
})

it('speaks with an accessory while it is in reach, and writes its firmware', async () => {
  const accessories = new Accessories()
  const place = await startAccessories(accessories, simulatedAccessories(host.context.ownAddress))
  const { methods, close } = createBluetoothService(host.context)
  const { board } = accessories.fan
  const ask = async (...bytes: number[]) =>
    Buffer.from((await methods.sendCmdData([...frameSubDeviceCommand(bytes)])) as number[])
  const version = async () => (await ask(...accessoryAddress(board), ...Buffer.from('M99\n'))).toString('latin1')
  try {
    await expect(version()).rejects.toThrow('No accessory')
    expect(await methods.startConnect(board.type, 0x73, board.subType)).toBe(true)
    expect(await host.event('listenConnectStatus')).toBe(true)
    expect((await ask(0xff, 0x10, 0))[1]).toBe(board.type)
    expect(await methods.uploadFirmware([...Buffer.from('{"version": "40.213.009.4622"}')])).toBe(true)
    expect(await host.event('uploadFirmware', (percent) => percent === 100)).toBe(100)
    expect(await version()).toContain('M99 V40.213.009 4622')
    accessories.fan.isNear = false
    expect(await host.event('listenConnectStatus', (isLinked) => !isLinked)).toBe(false)
  } finally {
    await close!()
    await place.close()
  }
})

import { afterEach, beforeEach, expect, test } from 'vitest'
import {
  followJob,
  frame,
  frameSettings,
  makePrograms,
  messageServices,
  prepareJob,
  progressOf,
  sendRun,
  type Design,
} from '@lathmere/framework'
import { startBz1Device, type Bz1DeviceOptions } from '../../../machines/bz1/bz1-device'
import { createTestPage, type TestPage } from '../test-page'
import type { Bz1 } from './info'
import { model } from './model'

let app: TestPage
let told: unknown[]
beforeEach(async () => {
  messageServices.showAlarms = () => undefined
  app = await createTestPage()
})
afterEach(() => app.close())

async function connect(options: Partial<Bz1DeviceOptions> = {}) {
  const device = await startBz1Device({ address: `${app.block}.2`, timeFactor: Infinity, ...options })
  app.atEnd(() => device.close())
  const { machine, told: messages } = app.create(model, { form: { materials: [] } })
  told = messages
  const link = await app.attach(machine, await app.lineTo(device.machine.address))
  return { device: device.machine, machine, link }
}

const design = (form: object = {}, mode = 'LASER_PLANE'): Design => ({
  mode,
  form: { pathPlanning: 'auto', focalLength: 22, ...form },
  items: [
    {
      ...{ id: 'line', x: 120, y: 80, width: 30, height: 20, type: 'PATH', layerTag: 'a' },
      path: 'M120 80H150V100H120Z',
    },
  ],
  displays: new Map([
    [
      'line',
      {
        processingType: 'VECTOR_ENGRAVING',
        data: {
          VECTOR_ENGRAVING: {
            materialType: 'customize',
            parameter: { customize: { power: 60, speed: 20, repeat: 1 } },
          },
        },
      },
    ],
  ]),
  layerOrder: [],
})

const forever = new AbortController().signal
const until = (machine: Bz1, state: string) => expect.poll(() => machine.info.status).toBe(state)

async function send(machine: Bz1, given = design()) {
  const prepared = await prepareJob(machine, given, 'burn', forever)
  const job = await makePrograms(machine, prepared, frameSettings(machine), forever)
  const sent = await sendRun(machine, job, 0, { signal: forever, onProgress: () => undefined })
  followJob(machine, sent)
  return sent
}

test('a machine tells who it is', async () => {
  const { machine } = await connect({ power: 20 })
  expect(machine.info).toMatchObject({
    ...{ snCode: 'BZ1-SIM-0001', power: 20, version: '40.32.013.2025', status: 'IDLE', gMode: 0 },
    ...{ usbKey: true, sdCard: true, coverIsClose: true, floor: 0, taskId: '' },
  })
  expect(machine.info.cross.y).toBeCloseTo(22.4)
})

test.each([
  ['the red cross', 0],
  ['the weak beam', 1],
])('a job is burnt where %s has framed it', async (_name, gMode) => {
  const { device, machine } = await connect()
  await machine.driver!.locateBy(gMode)
  device.moveHead(200, 100)
  await frame(machine, design(), frameSettings(machine), forever)
  await until(machine, 'FRAME_READY')
  expect(machine.info.hasFrameTip).toBe(true)
  device.pressStart()
  await until(machine, 'FRAME_WORKING')
  const places = device.outline.flat()
  const shown = [0, 1].map((axis) => places.filter((_, index) => index % 2 === axis))
  expect(shown.map((row) => [Math.min(...row), Math.max(...row)].map((place) => +place.toFixed(1)))).toEqual([
    [120, 150],
    [80, 100],
  ])
  await machine.driver!.stop()
  await until(machine, 'IDLE')

  await send(machine)
  expect(machine.info.status).toBe('BEFORE_START')
  device.pressStart()
  await until(machine, 'IDLE')
  expect(progressOf(machine).status).toBe('FINISH_PROCESS')
  expect(device.complaints).toEqual([])
  expect(device.picture.bounds()).toEqual({ left: 1200, top: 800, right: 1501, bottom: 1001 })
  expect(told).toEqual([])
})

/*
 * Checks how the texts of fans and purifiers become records, how commands reach them through a
 * machine, and how a connected machine keeps its accessories up to date. The first tests call the
 * readers and writers directly. From beforeEach on, a machine built from a partial model talks to
 * a fake transport, which takes its replies from answers and notes each command in said. Time is
 * faked there, so waiting work runs when a test advances the clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { frameSubDeviceCommand } from '@/common/accessory-frame'
import type { Link } from '../machine/link'
import { createMachine, MACHINE_INFO, type Machine } from '../machine/machine'
import type { Driver, Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import { throughMachine } from './commands'
import { accessoryLines, takeGears } from './job-lines'
import { readFan, readList, readPurifier, readPurifierReport } from './records'
import { accessoriesOf, type Accessories } from './reports'

test('the dongle lists fans, and of several purifiers the connected one', () => {
  // The sort value is the position in the list: AA:03 gets 2 although the unconnected purifier
  // before it is left out.
  const list = '0,AA:01,4601AB,1;0,AA:02,4501CD,0;0,AA:03,4501EF,1;0,AA:04,4601,1;x'
  expect(readList(list)).toEqual([
    { id: 'AA:01', kind: 'fan', isConnected: true, sort: 0 },
    { id: 'AA:03', kind: 'purifier', isConnected: true, sort: 2 },
  ])
  expect(readList('none')).toEqual([])
})

// C can overrule the gear in A: the fan's A2 gives 2 with C3 but 0 with C2. The purifier's C2
// stands without an A and gives 5. In a report S3 is 1 + 2 and names both faults.
test.each([
  [
    readFan,
    'V40.213.009 4622 A2 C3 Z1 E:"FAN1"',
    { gear: 2, isAutomatic: false, hasBuzzer: true, serialNumber: 'FAN1' },
  ],
  [readFan, 'V40.213.009 4622 A2 C2 Z0', { gear: 0, isAutomatic: false, hasBuzzer: false, serialNumber: undefined }],
  [readPurifier, 'V40.212.004 4528 A3 H95 L80 L-1 S0 E:"K1"', { gear: 3, lives: [95, 80, -1], serialNumber: 'K1' }],
  [readPurifier, 'V40.212.004 4528 C2 S0 L80 S0 E:"K1"', { gear: 5, lives: [80] }],
  [readPurifierReport, 'M9039 C2 S0 L80 L70 X', { gear: 5, lives: [80, 70], faults: [] }],
  [readPurifierReport, 'M9039 A3 H5 L90 S3', { gear: 3, lives: [5, 90], faults: ['S1', 'S2'] }],
] as [(text: string) => object, string, object][])('%o reads %s', (read, text, told) => {
  expect(read(text)).toMatchObject(told)
})

// The key itself must be missing: spread over an earlier record, the reading then leaves the gear
// there as it was.
test('under automatic control the gear is not the one that the user has set', () => {
  expect(readFan('V1 2 A2 C4 Z0 E:"F"')).not.toHaveProperty('gear')
})

test('a quiet fan runs one gear lower, but runs', () => {
  const fan = { id: '', kind: 'fan', isConnected: true, isQuiet: true, sort: 0 } as const
  expect(accessoryLines({}).head).toBe('M9064 B3\nM9039 C2')
  // Quiet takes one off the material's 4, which gives B3; in the next case 1 stays 1 instead of
  // becoming 0.
  expect(accessoryLines({ fan, materialGears: { fan: 4, purifier: 1 } }).head).toBe('M9064 B3\nM9039 C1')
  expect(accessoryLines({ fan, materialGears: { fan: 1 } }).head).toBe('M9064 B1\nM9039 C2')
})

test('a machine passes frames on; damaged ones are no answer', async () => {
  const sent: string[] = []
  let reply: Uint8Array = Uint8Array.of()
  const link = {
    calls: () => ({
      async setAccessoryInfo({ data }: { data: { link: string; data_b64: string } }) {
        sent.push(Buffer.from(data.data_b64, 'base64').toString('hex'))
        return { data_b64: Buffer.from(reply).toString('base64') }
      },
    }),
  } as unknown as Link
  const say = throughMachine(link)
  expect(await say([70, 115, 99, 1, 0], 'M9082')).toBeUndefined()
  expect(sent).toEqual(['f0467363010' + '04d393038320a47f7'])
  reply = frameSubDeviceCommand([71, 115, 100, 1, 0, ...Buffer.from('M9098 A1,46')])
  expect(await say([71, 115, 100, 1, 0], 'M9098')).toBe('A1,46')
  // The reply is encoded anew at each call, so the changed byte reaches the reader.
  reply[8]++
  expect(await say([71, 115, 100, 1, 0], 'M9098')).toBeUndefined()
})

const FAN = '0,AA:BB:CC:DD:EE:01,4601AB,1'
const PURIFIER = '0,AA:BB:CC:DD:EE:02,4501AB,1'

/**
 * Keyed by the first word of a command. Undefined means no answer; an Error is thrown.
 */
let answers: Record<string, string | undefined | Error>
let said: string[]
let asked: unknown[]
let machine: Machine
let accessories: Accessories
let closed: AbortController

beforeEach(async () => {
  vi.useFakeTimers()
  answers = {
    M9098: `${FAN};${PURIFIER}`,
    M9082: 'V40.213.009 4622 A2 C3 Z1 E:"FAN1"',
    M9033: 'V40.212.004 4528 A3 H95 L80 L70 L60 L50 S0 E:"KT1"',
  }
  said = []
  asked = []
  closed = new AbortController()
  const { app } = createTestApp({
    ask: async ({ values }: any) => void asked.push(values),
    form: { materials: [{ id: 7, fanGear: 4 }] },
  })
  const connect: Model['connect'] = (machine, link) => {
    accessories = accessoriesOf(machine, link, async (_address, line) => {
      said.push(line)
      const answer = answers[line.split(' ')[0]]
      if (answer instanceof Error) throw answer
      return answer
    })
    return { accessories, read() {}, pause: async () => void said.push('pause') } as Partial<Driver> as Driver
  }
  machine = createMachine({ id: 'ZZ1', info: MACHINE_INFO, connect } as Partial<Model> as Model, app)
  await machine.connect({ closed: closed.signal, onLine() {} } as Partial<Link> as Link, {})
  // The refresh must be over before said is emptied, so that tests count their own commands alone.
  await settled(accessories.refresh())
  said = []
})
afterEach(() => {
  closed.abort()
  vi.useRealTimers()
})

/**
 * The task already runs when it is passed in. The faked timers must fire before it is awaited, or
 * a task that waits for one would hang.
 */
async function settled<T>(task: Promise<T>): Promise<T> {
  await vi.runAllTimersAsync()
  return task
}
const report = (info: string, type = '') => accessories.read({ info, type })

test('calls for news share one run; who is gone is forgotten, but not when nobody answers', async () => {
  expect(machine.info.fan).toMatchObject({ gear: 2, serialNumber: 'FAN1' })
  expect(machine.info.purifier).toMatchObject({ gear: 3, lives: [95, 80, 70, 60, 50] })
  await settled(Promise.all([accessories.refresh(), accessories.refresh()]))
  expect(said).toEqual(['M9098', 'M9082', 'M9033'])

  // Silence and failure both keep the fan; a list that arrives without it removes it.
  for (const failure of [undefined, new Error('no network')]) {
    answers.M9098 = failure
    await settled(accessories.refresh())
    expect(machine.info.fan?.gear).toBe(2)
  }
  answers.M9098 = PURIFIER
  await settled(accessories.refresh())
  expect(machine.info.fan).toBeUndefined()
  expect(machine.info.purifier?.gear).toBe(3)
  report('bluetooth_dongle_gr5513', 'DISCONNECT')
  await vi.runAllTimersAsync()
  expect(machine.info.purifier).toBeUndefined()
})

test('an accessory that does not know its name yet is asked again after 1, 2 and 3 seconds', async () => {
  answers.M9082 = 'V40.213.009 4622 A1 C3 Z1'
  const fan = accessories.readFan()
  const counts: number[] = []
  // The steps add up to 0, 1, 3, 6 and 16 seconds, and the tries come at the first four. After the
  // last one the reading is handed over even without a name.
  for (const seconds of [0, 1, 2, 3, 10]) {
    await vi.advanceTimersByTimeAsync(seconds * 1000)
    counts.push(said.length)
  }
  expect(counts).toEqual([1, 2, 3, 4, 4])
  expect((await fan)?.gear).toBe(1)
})

test('a filter is called worn once, by the last report of a burst', async () => {
  report('M9039 A3 H95 L5 L70 L60 L50 S0')
  // This replaces the 5 of the first report before anybody is asked; its own 9 and 8 make one
  // question with two names.
  report('M9039 A1 H95 L80 L9 L60 L8 S0')
  await vi.runAllTimersAsync()
  expect(machine.info.purifier).toMatchObject({ gear: 1, lives: [95, 80, 9, 60, 8] })
  const filter = 'device.plugin.activatedCarbonLife, device.plugin.highEfficiencyFilterLife'
  expect(asked).toEqual([{ filter }])
  report('M9039 A1 H95 L80 L7 L60 L8 S0')
  await vi.runAllTimersAsync()
  expect(asked).toHaveLength(1)
})

test('a fault of the fan can pause the job that runs', () => {
  report('M9064 S2')
  report('M9064 S1')
  machine.update({ status: 'START_PROCESS' })
  report('M9064 S1')
  // The newest alarm comes first. The same S1 ends in -1 while idle and in -2 once a job runs, and
  // confirming the latter pauses through the driver.
  const [last, first] = machine.alarms.list
  expect(first.code).toBe('M9064 S1-1')
  expect(last.code).toBe('M9064 S1-2')
  last.confirmAction!(machine)
  expect(said).toEqual(['pause'])
})

test('a job blows as hard as its material smokes', () => {
  takeGears(machine, 7)
  expect(accessoryLines(machine.info).head).toBe('M9064 B4\nM9039 C2')
  // No material has the id 0, so the gear 4 taken before gives way to the default 3.
  takeGears(machine, 0)
  expect(accessoryLines(machine.info).head).toBe('M9064 B3\nM9039 C2')
})

test('a lost machine has no accessories, but remembers how they were set', async () => {
  machine.update({ fan: { ...machine.info.fan!, isQuiet: true } })
  // No timer is run here: the abort itself marks the fan as gone, and a refresh on the closed link
  // has to end without waiting.
  closed.abort()
  expect(machine.info.fan).toMatchObject({ isConnected: false, isQuiet: true })
  await accessories.refresh()
})

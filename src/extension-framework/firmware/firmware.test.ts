/*
 * Runs the firmware check and the installation against a simulated machine, from the cloud's
 * answer to the versions that the machine reports afterwards. `meet` builds that machine and keeps
 * two records for it: what it was sent, and which version each package now has. Time is faked, so
 * a test that installs starts `updateFirmware`, moves the clock, and only then awaits the run;
 * awaiting it first would hang in the pauses between the steps. The records belong to one machine,
 * while `offerFirmware` is shared and is cleared before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ACCESSORY_FIRMWARE_ID as ID } from '@/common/accessory-boards'
import { createMachine, MACHINE_INFO, type Machine } from '../machine/machine'
import type { Link, Request } from '../machine/link'
import type { Driver, Model } from '../machine/model'
import { createTestApp } from '../machine/test-app'
import { provideMessageServices } from '../messages/message-services'
import { checkFirmware, closeOffer, firmwareOffer, hasNewFirmware } from './firmware'
import { versionText } from './packages'
import type { FirmwareCalls, FirmwareRules } from './rules'
import { updateFirmware } from './update'

const OWN = 'lmr-zz1-firmware'
const DAY = 24 * 60 * 60 * 1000

/** As the cloud answers. */
const offered = (id: string, version = '40.1.20', more = {}) => ({
  id,
  version,
  advice: 0,
  description: { en: `new in ${id}` },
  ...more,
  contents: [{ url: `https://cloud/${id}`, md5: 'ABC', name: `${id} 1.bin`, fileSize: 100 }],
})

/** A machine of which only its firmware is known. It has what it was sent, but for what it keeps. */
async function meet(
  answer: unknown,
  { rules, takes, keeps = [] }: { rules?: FirmwareRules; takes?: Partial<FirmwareCalls>; keeps?: string[] } = {},
) {
  const link = new AbortController()
  const sent: string[] = []
  // Everything starts at 40.1.10, one step behind the 40.1.20 that `offered` gives by default, so
  // a package counts as installed only after `arrive` has raised its entry.
  const versions = new Map([OWN, ID.DuctFan, ID.BigPurifier].map((id) => [id, '40.1.10']))
  const arrive = (id: string) => {
    sent.push(id)
    // `keeps` is read at each arrival, not copied, so a test can change its array between two
    // attempts and the machine behaves differently from then on.
    if (!keeps.includes(id)) versions.set(id, '40.1.20')
  }
  // The upload and the order to pass the file on are two separate calls, and only the first
  // carries the blob. One variable is enough to link them because accessories are served one after
  // the other.
  let file = ''
  const accessory: FirmwareCalls = {
    uploadAccessoryFirmware: async ({ data }) => {
      file = String((data as Named).name)
    },
    updateAccessoryFirmware: async () => arrive(file),
    // With no numbers the share becomes NaN and is skipped, so here an accessory is finished by
    // the answer of `updateAccessoryFirmware` alone.
    updateFirmWareProgress: async () => undefined,
  }
  // `takes` is spread last into the firmware calls: a test can replace one, or remove it by giving
  // undefined.
  const driver: Partial<Driver> = {
    read() {},
    firmware: { updateFirmware: async ({ data }) => arrive(String((data as Named).name)), ...accessory, ...takes },
    readVersion: async () =>
      rules?.isSplit
        ? [...versions].map(([contentId, contentVersion]) => ({ contentId, contentVersion }))
        : versions.get(OWN)!,
  }
  const model: Partial<Model> = {
    id: 'ZZ1',
    info: MACHINE_INFO,
    firmwareContentId: OWN,
    firmware: rules,
    // Each connection gets the same driver, so the versions outlive a loss of the link, as they
    // would in a real machine.
    connect: () => driver as Driver,
    checks: { change: [] } as Partial<Model['checks']> as Model['checks'],
  }
  type Named = { name: string }
  const request = vi.fn(async () => answer)
  const { app, told } = createTestApp({
    request,
    refresh: async () => undefined,
    files: {
      getPath: (path: string) => path,
      removeSync: async () => undefined,
      // The url is answered as the path, and it ends in the package id. `readBlob` makes that last
      // part the blob's name, which is how `arrive` learns what was sent.
      downloadFile: async (url: string) => url,
      // Lower case on purpose: the offer says 'ABC', and the comparison of digests must ignore
      // case.
      calculateMd5: async () => 'abc',
      readBlob: async (path: string) => ({ size: 100, name: path.split('/').at(-1) }),
    },
  })
  const machine = createMachine(model as Model, app)
  // Padded and prefixed spellings of 40.1.10; the request to the cloud must carry the plain form.
  const about = { snCode: 'S', version: '40.01.010', packages: [{ contentId: OWN, contentVersion: 'V40.01.010' }] }
  await machine.connect({ closed: link.signal, onLine() {} } as Partial<Link> as Link, about)
  return {
    machine,
    told,
    sent,
    request,
    lose: () => link.abort(new Error('disconnected')),
    // An aborted signal stays aborted, so coming back needs a link with a new one.
    comeBack: () => machine.connect({ closed: new AbortController().signal, onLine() {} } as Partial<Link> as Link, {}),
  }
}

const offerFirmware = vi.fn<(machine: Machine) => void>()
beforeEach(() => {
  vi.useFakeTimers()
  // Null for each key switches off the developer overrides that `findFirmware` reads from here.
  vi.stubGlobal('localStorage', { getItem: () => null })
  offerFirmware.mockClear()
  provideMessageServices({ offerFirmware })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const split = { isSplit: true }

test('the check asks for one package or for all, and reminds three days later', async () => {
  const one = await meet(offered(OWN))
  // The clock stands still, so exactly three days have passed. The limit must be exceeded, hence
  // no reminder yet; one millisecond more brings it.
  one.machine.update({ confirmFirmwareRemindLaterTime: Date.now() - 3 * DAY })
  expect(await checkFirmware(one.machine)).toBe(true)
  expect(offerFirmware).not.toHaveBeenCalled()
  one.machine.update({ confirmFirmwareRemindLaterTime: Date.now() - 3 * DAY - 1 })
  await checkFirmware(one.machine)
  expect(offerFirmware).toHaveBeenCalledTimes(1)
  expect(one.request).toHaveBeenLastCalledWith(
    expect.objectContaining({
      data: expect.objectContaining({ contentId: OWN, deviceId: 'S', contentVersion: '40.1.10' }),
    }),
  )

  const all = await meet([offered(OWN)], { rules: split })
  await checkFirmware(all.machine)
  expect(all.request).toHaveBeenLastCalledWith(
    expect.objectContaining({
      url: '/efficacy/v1/packages/version/latest',
      data: expect.objectContaining({ packages: [{ contentId: OWN, contentVersion: '40.1.10' }] }),
    }),
  )
})

test.each([
  ['nothing is newer', { ...offered(OWN), contents: [] }, {}, undefined],
  ['a package without a version could never arrive', offered(OWN, ''), {}, undefined],
  [
    'without a word from the maker all are taken, the fan and the purifier last',
    [ID.BigPurifier, ID.DuctFan, OWN].map((id) => offered(id)),
    { rules: split },
    { all: [OWN, ID.DuctFan, ID.BigPurifier], checked: [OWN, ID.DuctFan, ID.BigPurifier] },
  ],
  [
    'a forced one goes alone, but for the boards that belong together',
    [offered(OWN), offered('laser', '1', { advice: 1 }), offered(ID.DuctFan)],
    { rules: { isSplit: true, own: [OWN, 'laser'] } },
    { all: [OWN, 'laser', ID.DuctFan], checked: [OWN, 'laser'] },
  ],
  [
    'a machine that passes nothing on gets its own only',
    [offered(OWN), offered(ID.DuctFan)],
    { rules: split, takes: { updateAccessoryFirmware: undefined } },
    { all: [OWN], checked: [OWN] },
  ],
])('%s', async (_, answer, options, expected) => {
  const { machine } = await meet(answer, options)
  expect(await checkFirmware(machine)).toBe(!!expected)
  const { packages } = firmwareOffer(machine) ?? {}
  // Without an offer this stays undefined, which is what the rows without packages expect.
  expect(
    packages && {
      all: packages.map(({ id }) => id),
      checked: packages.filter((each) => each.isChecked).map(({ id }) => id),
    },
  ).toEqual(expected)
})

// `findFirmware` sets `forceUpdate` to true, so only these two notices can come up, and a too old
// application outranks the forced one. The number 3 in the last row does not hold the offer back.
test.each([
  ['3.0', {}, 'appVersionLow'],
  ['1.0', {}, 'changeLogForce'],
  [3, { rules: split }, 'changeLogForce'],
])('firmware for application %s', async (minMobileAppVersion, options, step) => {
  const { machine } = await meet([offered(OWN, '2', { extra: { minMobileAppVersion } })], options)
  await checkFirmware(machine)
  expect(firmwareOffer(machine)!.step).toBe(step)
})

test('three packages arrive while the dialog is away; the one that is missing is tried again alone', async () => {
  const keeps: string[] = [ID.DuctFan]
  const answer = [OWN, ID.DuctFan, ID.BigPurifier].map((id) => offered(id))
  const { machine, sent } = await meet(answer, { rules: split, keeps })
  await checkFirmware(machine)
  offerFirmware.mockClear()
  const offer = firmwareOffer(machine)!

  const first = updateFirmware(machine)
  // A second start during the first must do nothing; otherwise packages would appear twice in
  // `sent`.
  void updateFirmware(machine)
  await vi.advanceTimersByTimeAsync(10_000)
  // The first of three packages of 100 bytes is through, 100 / 300, and the rest of 20 seconds
  // after it is still running.
  expect(offer).toMatchObject({ step: 'upload', percent: 33 })
  // Another look disturbs nothing, and nobody is called.
  await checkFirmware(machine)
  expect(offerFirmware).not.toHaveBeenCalled()
  await vi.runAllTimersAsync()
  await first
  expect(sent).toEqual([OWN, ID.DuctFan, ID.BigPurifier])
  // The fan was sent its file but still reports 40.1.10. Arrival is judged by the version, not by
  // the upload, so the firmware stays compulsory.
  expect(offer).toMatchObject({ step: 'failed', failedAt: 'update', forceUpdate: true })
  expect(offerFirmware).toHaveBeenCalledTimes(1)

  keeps.pop()
  const second = updateFirmware(machine)
  await vi.runAllTimersAsync()
  await second
  expect(sent.slice(3)).toEqual([ID.DuctFan])
  expect(offer).toMatchObject({ step: 'success', forceUpdate: false })
  expect(hasNewFirmware(machine)).toBe(false)
  // Only a successful offer is deleted on closing; a failed one would return to its first notice.
  closeOffer(machine)
  expect(firmwareOffer(machine)).toBeUndefined()
})

test.each([
  ['refuses the door', { updateFirmwareHandshake: async () => false }, {}],
  ['keeps its version', {}, { keeps: [OWN] }],
  [
    'takes no more bytes',
    {
      updateFirmware: ({ signal, onUploadProgress }: Request) => {
        // 40 of 100 bytes restart the stall watch once. After 60 seconds without more,
        // `sendFirmware` aborts the signal, the only thing that ends this promise.
        onUploadProgress!({ loaded: 40 })
        return new Promise((_, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)))
      },
    },
    {},
  ],
])('a machine that %s has not got it', async (_, takes, options) => {
  const { machine, told } = await meet(offered(OWN), { takes, ...options })
  await checkFirmware(machine)
  const run = updateFirmware(machine)
  await vi.runAllTimersAsync()
  await run
  expect(firmwareOffer(machine)).toMatchObject({ step: 'failed', failedAt: 'update' })
  expect(told).toEqual([])
})

test.each([
  ['START_PROCESS', 'device.firmware.busy_tips'],
  ['FRAME_WORKING', 'device.process.device_is_working'],
] as const)('in state %s a machine takes no firmware', async (status, reason) => {
  // The offer is found while the machine is still idle, so it is the state set afterwards that
  // stops the update before anything is sent.
  const { machine, sent, told } = await meet(offered(OWN))
  await checkFirmware(machine)
  machine.update({ status })
  await updateFirmware(machine)
  expect([told.at(-1), sent]).toEqual([reason, []])
})

test('a machine that has all bytes may take its time', async () => {
  let answer!: () => void
  const updateFirmware_ = ({ onUploadProgress }: Request) => {
    // All 100 bytes have left, which stops the stall watch; ten minutes of silence, far beyond its
    // 60 seconds, must not fail the update.
    onUploadProgress!({ loaded: 100 })
    return new Promise<void>((resolve) => {
      answer = resolve
    })
  }
  const { machine } = await meet(offered(OWN), { takes: { updateFirmware: updateFirmware_ } })
  await checkFirmware(machine)
  void updateFirmware(machine)
  await vi.advanceTimersByTimeAsync(10 * 60_000)
  expect(firmwareOffer(machine)).toMatchObject({ step: 'upload', percent: 98 })
  answer()
  await vi.advanceTimersByTimeAsync(1)
  expect(firmwareOffer(machine)!.step).toBe('updating')
})

test('accessories wait for a machine that is long away with its new firmware', async () => {
  const { machine, sent, lose, comeBack } = await meet([offered(OWN), offered(ID.DuctFan)], { rules: split })
  await checkFirmware(machine)
  void updateFirmware(machine)
  await vi.advanceTimersByTimeAsync(1000)
  lose()
  // The rest ends after 20 seconds and an accessory is sent about 5 seconds later, so without the
  // wait for the connection the fan would have been served by now. `untilBack` asks up to 100
  // times, 2 seconds apart, which leaves time to return.
  await vi.advanceTimersByTimeAsync(40_000)
  expect(sent).toEqual([OWN])
  await comeBack()
  await vi.runAllTimersAsync()
  expect(sent).toEqual([OWN, ID.DuctFan])
  expect(firmwareOffer(machine)!.step).toBe('success')
})

test('machines of several boards show all their versions', async () => {
  const { machine } = await meet([], { rules: { isSplit: true, own: ['a', 'b'] } })
  machine.update({
    packages: ['a', 'b', ID.DuctFan].map((contentId, index) => ({ contentId, contentVersion: `${index}` })),
  })
  // The fan's version, 2, is left out because its id is not among the machine's own boards.
  expect(versionText(machine)).toBe('0, 1')
})

import { pick } from 'es-toolkit'
import { accessoriesOf, fieldsOf, isWorking, LATER, readReport, type CallTable, type Link } from '@lathmere/framework'
import { connect as connectHw2 } from '../hw2-series/driver'
import { FAULTS } from './faults'
import type { Hw3, Hw3Driver } from './info'
import { canBoost } from './settings'

const HTTP = {
  hasKey: { url: '/device/machineInfo', read: (reply: unknown) => fieldsOf(reply).usbKey === 'valid' },
  /** Takes `action`, "on" or "off". */
  lockLid: { url: '/peripheral/digital_lock', port: LATER, method: 'post' },
  start: { url: '/processing/start' },
} satisfies CallTable

const OWN_SETTINGS = ['motionMinPowerCarve', 'motionMinPowerCutting', 'smokeFanSpeed']

const KEY_LOST = { code: 'M53 S0', msg: 'device.hw3.error.m53_s0' }

/** What the extinguisher does is counted. */
const EXTINGUISHER: Readonly<Record<string, string | undefined>> = {
  'FIREBOX_V1_5..AUTO_EXTINGUISH': 'F3',
  'FIREBOX_V1_5..MANUAL_EXTINGUISH': 'F4',
  // The machine spells it so.
  'BOARDS.CONNNECT.ext_firebox_esp32V1_5': 'U1',
}

/** Connects as its predecessor does, with a safety key and accessories. */
export function connect(machine: Hw3, link: Link): Hw3Driver {
  const { host } = machine
  const driver = connectHw2(machine, link, { faults: FAULTS, ownSettings: OWN_SETTINGS })
  const calls = link.calls(HTTP)
  const accessories = accessoriesOf(machine, link)
  let upload: AbortController | undefined
  /** Whether a batch that is burnt from here has the machine to itself: to others it is busy. */
  let isReserved = false
  const lockLid = (isLocked: boolean) => calls.lockLid({ data: { action: isLocked ? 'on' : 'off' } })
  /** Whether the lid may still be locked: someone left during a batch. */
  let mayBeLocked = false
  function freeLid(): void {
    if (!mayBeLocked || isWorking(machine)) return
    mayBeLocked = false
    lockLid(false).catch((error) => host.log.warn('the lid stays locked', error))
  }

  function turnKey(hasKey: boolean): void {
    machine.update({ hasKey })
    if (hasKey) return
    if (isWorking(machine)) machine.alarms.raise(KEY_LOST)
    else host.showToast('device.hw3.usb_key_lost', 'warning')
    upload?.abort(new Error('the safety key is missing'))
  }

  return {
    ...driver,
    // It passes none on to its accessories.
    firmware: pick(driver.firmware ?? {}, ['updateFirmwareHandshake', 'updateFirmware']),
    accessories,
    read(line) {
      driver.read(line)
      freeLid()
      const report = readReport(line)
      if (!report) return
      const { module, type, info, key } = report
      if (module === 'USB_KEY') turnKey(type === 'CONNECT')
      const x = EXTINGUISHER[key]
      if (x) host.track('getFireBox', { x })
      if (typeof info === 'string') accessories.read({ type, info })
    },
    async readState() {
      const [hasKey] = await Promise.all([calls.hasKey(), driver.readState?.()])
      machine.update({ hasKey, ...(!canBoost(machine) && { isXAxisAccelBoost: false }) })
    },
    async switchMode(mode) {
      await driver.switchMode(mode)
      isReserved = mode === 'P_WORK_BUSY'
    },
    isFree: async () => isReserved || driver.isFree(),
    lockLid,
    start: () => calls.start(),
    driveHome: async () => machine.info.hasKey && driver.driveHome(),
    async send(job, run, transfer) {
      upload = new AbortController()
      const signal = AbortSignal.any([transfer.signal, upload.signal])
      await driver.send(job, run, { ...transfer, signal })
    },
    async greet() {
      mayBeLocked = true
      freeLid()
      await driver.greet()
      await accessories.refresh()
    },
  }
}

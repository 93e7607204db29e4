import {
  accessoriesOf,
  fieldsOf,
  isWorking,
  readReport,
  SYSTEM_CALLS,
  type CallTable,
  type Link,
} from '@lathmere/framework'
import { connect as connectHw2 } from '../hw2-series/driver'
import type { Hw2Driver } from '../hw2-series/info'
import { FAULTS } from './faults'
import type { Hw3 } from './info'
import { canBoost } from './settings'

const HTTP = {
  hasKey: { url: '/device/machineInfo', read: (reply: unknown) => fieldsOf(reply).usbKey === 'valid' },
  getConfigs: SYSTEM_CALLS.getConfigs,
} satisfies CallTable

const OWN_SETTINGS = ['motionMinPowerCarve', 'motionMinPowerCutting', 'smokeFanSpeed']

const KEY_LOST = { code: 'M53 S0', msg: 'device.hw3.error.m53_s0' }

/** What the extinguisher does is counted. */
const EXTINGUISHER: Readonly<Record<string, string | undefined>> = {
  ...{ 'FIREBOX_V1_5..AUTO_EXTINGUISH': 'F3', 'FIREBOX_V1_5..MANUAL_EXTINGUISH': 'F4' },
  // As the machine spells it.
  'BOARDS.CONNNECT.ext_firebox_esp32V1_5': 'U1',
}

/** As its predecessor, with a safety key and accessories. */
export function connect(machine: Hw3, link: Link): Hw2Driver {
  const { host } = machine
  const driver = connectHw2(machine, link, FAULTS)
  const calls = link.calls(HTTP)
  const accessories = accessoriesOf(machine, link)
  let upload: AbortController | undefined

  function turnKey(hasKey: boolean): void {
    machine.update({ hasKey })
    if (hasKey) return
    if (isWorking(machine)) machine.alarms.raise(KEY_LOST)
    else host.tell('device.hw3.usb_key_lost', 'warning')
    upload?.abort(new Error('the safety key is missing'))
  }

  return {
    ...{ ...driver, accessories },
    read(line) {
      driver.read(line)
      const report = readReport(line)
      if (!report) return
      const { module, type, info, key } = report
      if (module === 'USB_KEY') turnKey(type === 'CONNECT')
      const x = EXTINGUISHER[key]
      if (x) host.track('getFireBox', { x })
      if (typeof info === 'string') accessories.read({ type, info })
    },
    async readState() {
      const [hasKey, settings] = await Promise.all([
        calls.hasKey(),
        calls.getConfigs({ data: { kv: OWN_SETTINGS } }),
        driver.readState?.(),
      ])
      machine.update({ ...settings, hasKey, ...(!canBoost(machine) && { isXAxisAccelBoost: false }) })
    },
    driveHome: async () => machine.info.hasKey && driver.driveHome(),
    async send(job, run, transfer) {
      upload = new AbortController()
      const signal = AbortSignal.any([transfer.signal, upload.signal])
      await driver.send(job, run, { ...transfer, signal })
    },
    async greet() {
      await driver.greet()
      await accessories.refresh()
    },
  }
}

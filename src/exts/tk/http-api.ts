import type { ProtocolEntry } from '@lathmere/common'
import { RED_DOT_HEAD } from './constants'

type Reply = Record<string, any>

/** A request that failed, or a reply that is no JSON, says nothing. */
const fieldsOf = (reply: unknown): Reply =>
  reply && typeof reply === 'object' && !(reply instanceof Error) ? (reply as Reply) : {}

/** One line for the machine; callers put their own in the place of `cmd`. */
const command = (name: string, cmd: string): ProtocolEntry => ({ name, url: '/cmd', params: { cmd } })

const system = (action: string): { url: string; params: { action: string } } => ({ url: '/system', params: { action } })

/** Answers whether a flag of the machine is "0"; a machine without the flag counts as such. */
const isZero = (field: string) => (reply: unknown) => {
  if (!reply || typeof reply !== 'object') throw new Error(`no answer about ${field}`)
  return ((reply as Reply)[field] ?? '0') === '0'
}

function readDeviceInfo(replies: unknown[]) {
  const [named, system, head, mode, cross, sensors] = replies.map(fieldsOf)
  // A part that did not answer must not wipe out what is known of it.
  const known = Object.entries({
    power: head.power,
    gMode: mode.dotMode,
    name: named.name,
    snCode: system.sn,
    version: system.version,
  }).filter(([, value]) => value !== undefined && value !== '')
  return {
    ...Object.fromEntries(known),
    isRedLight: head.power === RED_DOT_HEAD,
    redCrossOffsetX: cross.x ?? 0,
    redCrossOffsetY: cross.y ?? 0,
    flameAlarmSensitivity: sensors.flameAlarmSensitivity ?? 2,
    moveStop: sensors.movingStopFlag ?? 0,
    limitSwitch: sensors.limitStopFlag ?? 0,
  }
}

const FORM = { 'Content-Type': 'multipart/form-data' }

const asForm = (field: string, content: BlobPart, type: string): FormData => {
  const form = new FormData()
  form.append(field, new Blob([content], { type }), field)
  return form
}

const isOk = (word: unknown) => String(word).trim().toLowerCase() === 'ok'

/** The machines' HTTP interface. */
export const HTTP_API: ProtocolEntry[] = [
  {
    name: 'deviceInfo',
    timeout: 6000,
    list: [
      system('get_dev_name'),
      system('version'),
      { url: '/getlaserpowertype' },
      system('dotMode'),
      system('offset'),
      { url: '/peripherystatus' },
    ],
    transformResult: readDeviceInfo,
  },
  { name: 'version', ...system('version'), transformResult: (reply) => fieldsOf(reply).version },
  { name: 'getWorkingSta', ...system('get_working_sta'), timeout: 5000, transformResult: isZero('working') },
  { name: 'queryKeyLockStatus', ...system('usb_key_sta'), timeout: 5000, transformResult: isZero('usb_key_sta') },
  { name: 'getSDCardStatus', url: '/peripherystatus', transformResult: (reply) => fieldsOf(reply).sdCard === 1 },
  { name: 'setDeviceName', ...system('set_dev_name') },
  { name: 'system', ...system('mac') },
  ...['progress', 'ping', 'framing'].map((name) => ({ name, url: `/${name}` })),
  { name: 'machineType', url: '/getmachinetype' },
  { name: 'laserPowerType', url: '/getlaserpowertype' },

  command('quitLightBurnMode', 'M112 N0'),
  command('setLaserPower', 'M9'),
  command('toRedCrossMode', 'M97 S0'),
  command('toLowLightMode', 'M97 S1'),
  command('openRedPoint', 'M97 S0'),
  command('setRedCrossOffset', 'M98'),
  command('setFlameAlarm', 'M310'),
  command('setFlameAlarmSensitivity', 'M309'),
  command('setTiltStop', 'M317'),
  command('setMoveStop', 'M318'),
  command('setLimitSwitch', 'M319'),
  command('openPowerApply', 'M204 X500 Y40'),
  command('stopWalkBorder', 'M108'),
  command('endProcessing', 'M108 \n'),

  /** Several lines, carried out one after the other. */
  {
    name: 'cmd',
    url: '/cmd',
    type: 'post',
    headers: { 'Content-Type': 'text/plain' },
    transformRequest: ({ cmd }: { cmd: string }) => cmd,
  },
  {
    name: 'uploadGcode',
    url: '/cnc/data',
    type: 'post',
    timeout: 0,
    headers: FORM,
    transformRequest: ({ gcode }: { gcode: string }) => asForm('tmp.gcode', gcode, 'text/plain'),
    transformResult: (reply) => fieldsOf(reply).result === 'ok',
  },
  { name: 'setProcessPause', url: '/cnc/data', params: { action: 'pause' } },
  { name: 'stopProcessing', url: '/cnc/data', params: { action: 'stop' } },
  { name: 'downloadFirmware', timeout: 0, responseType: 'blob' },
  {
    name: 'updateFirmware',
    url: '/upgrade',
    type: 'post',
    timeout: 0,
    headers: FORM,
    transformRequest: (firmware: BlobPart) => asForm('file', firmware, 'application/macbinary'),
    transformResult(reply) {
      const accepted = isOk(reply) || isOk(fieldsOf(reply).result)
      if (!accepted) console.warn('the machine refused the firmware:', reply)
      return accepted
    },
  },
]

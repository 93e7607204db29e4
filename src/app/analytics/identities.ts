import { getAnalyticsClient } from './client'
import { trackDirect } from './sensors-track'

const LOGIN_IDENTITY = '$identity_login_id'
const MACHINE_IDENTITY = 'identity_SN'

interface AnalyticsDevice {
  id?: string
  snCode?: string
  name?: string
  power?: unknown
  connectType?: string
  showVersion?: string
  version?: unknown
  standByTime?: unknown
  workTime?: unknown
  workTimes?: unknown
  taskTimes?: unknown
  taskTotal?: unknown
  extVersion?: string
}

/** The machine to which an exception without a machine of its own belongs. */
let lastDevice: AnalyticsDevice | undefined

export function setAnalyticsDevice(device?: AnalyticsDevice): void {
  if (!device) return
  const {
    id: extId,
    power,
    connectType,
    name,
    snCode,
    showVersion,
    version,
    standByTime,
    workTime,
    extVersion,
  } = device
  const client = getAnalyticsClient()
  client?.registerPage({
    deviceInfo: {
      power,
      connectType,
      extId,
      name,
      snCode,
      standByTime,
      workTime,
      extVersion,
      version: showVersion || String(version ?? ''),
      workTimes: device.workTimes ?? device.taskTimes ?? device.taskTotal,
    },
  })
  client?.bind(MACHINE_IDENTITY, snCode ?? extId ?? '')
  lastDevice = device
}

/** Reports an exception of a machine, which need not be the one in use. */
export function gtmDeviceException(
  error: { code?: unknown; msg?: unknown; snCode?: unknown },
  device?: AnalyticsDevice,
): void {
  const previous = lastDevice
  const isOther = !!device && device.snCode !== previous?.snCode
  if (isOther) setAnalyticsDevice(device)
  trackDirect('deviceException', { code: error.code, msg: error.msg, snCode: error.snCode })
  if (isOther) setAnalyticsDevice(previous)
}

export function gtmEvokePassport(properties: Record<string, unknown>): void {
  trackDirect('evokePassport', properties)
}

export function analyticsLogin(uid: string | number, snCode?: string): void {
  const client = getAnalyticsClient()
  client?.login(LOGIN_IDENTITY, String(uid))
  if (snCode) client?.bind(MACHINE_IDENTITY, snCode)
}

export function analyticsLogout(): void {
  getAnalyticsClient()?.logout()
}

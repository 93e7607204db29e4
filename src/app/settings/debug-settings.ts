/** Developer settings by the keys under which they are stored; the version checks and links read them there. */
export const DebugModeMockKey = {
  WATERMARK_KEY: 'waterMark',
  TEST_ENV_KEY: 'testEnv',
  EXT_SELECTOR_KEY: 'EXT_SELECTOR',
  MOCK_APP_VERSION_KEY: 'mockAppVersion',
  MOCK_FIRMWARE_VERSION_KEY: 'mockFirmwareVersion',
  MOCK_EXT_VERSION_KEY: 'mockExtVersion',
  MOCK_LANGUAGE_VERSION_KEY: 'mockL10nVersion',
  MOCK_WEB_VERSION_KEY: 'mockWebVersion',
  MOCK_UPDATE_DEVICE_ID_KEY: 'mockUpdateDeviceId',
  DISPLAY_IP_KEY: 'displayIp',
  USE_NATIVE_PROXY_KEY: 'useNativeProxy',
  /** Opens the modes of machines that are refused for now. */
  ALL_MODES_KEY: 'allModes',
} as const

export const DEBUG_DISPLAY_DEVICE = { HIDDEN: 'Hidden', REVEAL: 'Reveal' } as const

export type DebugKey = (typeof DebugModeMockKey)[keyof typeof DebugModeMockKey]
export type DebugData = Record<DebugKey, string>

const SWITCHES: DebugKey[] = ['EXT_SELECTOR', 'displayIp', 'useNativeProxy', 'allModes']

export function readDebugData(): DebugData {
  const read = (key: DebugKey) =>
    localStorage.getItem(key) || (SWITCHES.includes(key) ? DEBUG_DISPLAY_DEVICE.HIDDEN : '')
  return Object.fromEntries(Object.values(DebugModeMockKey).map((key) => [key, read(key)])) as DebugData
}

export function writeDebugData(data: Partial<DebugData>): void {
  for (const [key, value] of Object.entries(data)) {
    if (value?.trim()) localStorage.setItem(key, value)
    else localStorage.removeItem(key)
  }
}

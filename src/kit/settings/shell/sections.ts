/** The sections of a machine's settings. "base" and "partInfo" are also stored, to open a page on them. */
export const SettingSection = {
  BASE: 'base',
  WORK_INFO: 'workInfo',
  DEVICE_SETTING: 'deviceSetting',
  PART_INFO: 'partInfo',
  CALIBRATION: 'calibration',
} as const
export type SectionId = (typeof SettingSection)[keyof typeof SettingSection]

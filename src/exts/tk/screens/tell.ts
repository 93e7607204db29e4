import type { DeviceExt } from '@lathmere/framework'

/** A short message; the next one with the same id takes its place. */
export const tell = (ext: DeviceExt, key: string, uniqueId: string): void =>
  ext.showMessage({ key: uniqueId, contentI18nKey: key, type: 'info', options: { uniqueId, icon: 'info' } })

/*
 * Checks the rows common to all machines, and the search for firmware where no cloud can be
 * reached. The machines are bare objects with just the fields that the rows read, and each case
 * overrides a few fields of one ordinary page. Texts are compared by their keys.
 */
import { expect, test } from 'vitest'
import type { SettingItem } from '@/kit'
import type { Machine } from '../../machine/machine'
import { createTestApp } from '../../machine/test-app'
import { baseSettings, lookForFirmware, type MachinePage } from './base-settings'

/**
 * A request would leave "asked" in `told`, so the exact list in the last test also proves that
 * none was made.
 */
const { app, told } = createTestApp({ request: () => told.push('asked') })
const create = (info: object): Machine =>
  ({ app, info, driver: {}, model: { id: 'X', checks: { change: [] } } }) as unknown as Machine
const page: MachinePage = {
  isOnOwnNetwork: false,
  hasNetwork: true,
  hasNewerSoftware: false,
  canUpdateSoftware: false,
  updateSoftware: () => undefined,
}

test.each([
  [{ power: 10, ip: '10.0.0.2' }, {}, ['10 W', '10.0.0.2']],
  [{ power: [10, 2], ip: '10.0.0.2' }, { hasNetwork: undefined }, ['10 / 2 W', '-']],
  [{ power: [10, 0], ip: '0.0.0.0' }, {}, ['device.setting.unrecognized_laser_model', 'device.common.not_configured']],
  [
    { power: 10, isHeadUnknown: true },
    { hasNetwork: false },
    ['device.setting.unrecognized_laser_model', 'device.common.not_configured'],
  ],
])('a machine with %o shows its laser and its network', (info, about, shown) => {
  const items = baseSettings(create(info), { ...page, ...about })
  // The first child of a group is its text, ahead of the buttons. One laser of 0 W in a pair makes
  // the whole head unrecognized.
  const first = (id: string) => (items.find((item) => item.id === id) as SettingItem).children![0].value
  expect([first('powerGroup'), first('wifiConfigGroup')]).toEqual(shown)
})

test.each([
  [undefined, true, 'mobile.common.go_to_setting'],
  [false, false, 'mobile.common.go_to_setting'],
  [true, false, 'device.connect.hotspot_password_button_modify'],
])('its own network, with a password: %o', (hasHotspotPassword, isHidden, button) => {
  const items = baseSettings(create({ power: 10 }), { ...page, hasHotspotPassword })
  const row = items.find(({ id }) => id === 'hotspotPassword') as SettingItem
  // Not knowing about a password hides the row; knowing that there is none shows it, with a button
  // to set one.
  expect(row.hidden).toBe(isHidden)
  expect(JSON.stringify(row.children![1])).toContain(button)
})

test('on its own network there is nobody to ask for firmware', async () => {
  await lookForFirmware(create({ ip: '192.168.40.1' }))
  expect(told).toEqual(['common.network_error'])
})

import { expect, test } from 'vitest'
import { createSSRApp, ref, type Component } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { createVrkForm } from './builder/create-vrk-form'
import { labelInGroup, settingRows } from './form/setting-rows'
import type { SettingItem } from './types'

const text = (id: string, details: Partial<SettingItem> = {}): SettingItem => ({ id, type: 'text', ...details })

test('a group shows its children in its row, the extra ones beside its label', () => {
  const items = [
    text('gone', { hidden: true }),
    text('exportGcodeGroup'),
    text('firmware', {
      type: 'group',
      suffix: text('fold'),
      children: [text('version'), text('check', { hidden: true }), text('sign', { extra: true, hidden: true })],
    }),
    text('sn'),
  ]
  const names = (layout: 'phone' | 'pad') =>
    settingRows(items, layout).map(({ item, extras, controls }) =>
      [item.id, extras.map(({ id }) => id).join(), controls.map(({ id }) => id).join()].join(': '),
    )
  expect(names('phone')).toEqual(['firmware: sign,fold: version', 'sn: : sn'])
  expect(names('pad')).toEqual(['exportGcodeGroup: : exportGcodeGroup', 'firmware: sign,fold: version', 'sn: : sn'])
})

test('a setting in a group leaves out what the group says already', () => {
  expect(labelInGroup({ id: 'x', type: 'sliderTips', label: 'Offset', attrs: { prefix: 'X' } }, 'Offset')).toBe('X')
  expect(labelInGroup({ id: 'gear', type: 'picker', label: 'Gear' }, 'Fan')).toBe('Gear')
})

test('a form of components also takes the widgets that machines ask for by name', async () => {
  const text: Component = (props) => `${props.title}`
  const form = createVrkForm([
    { component: text, props: { title: 'Thickness' } },
    { component: text, props: { title: 'Gone', hidden: ref(true) } },
  ])
  const html = await renderToString(createSSRApp(form))
  expect(html).toContain('Thickness')
  expect(html).not.toContain('Gone')
})

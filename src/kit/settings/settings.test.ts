import { expect, test } from 'vitest'
import { createSSRApp, ref, type Component } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { createVrkForm } from './builder/create-vrk-form'
import type { FormItem } from '../panel'
import { fieldKind } from '../panel/form/widget-table'
import { labelInGroup, settingRows } from './form/setting-rows'
import { settingKind } from './form/widget-table'
import type { SettingItem } from './types'

const text = (id: string, details: Partial<SettingItem<'text'>> = {}): SettingItem => ({ id, type: 'text', ...details })

test('a group shows its children in its row, the extra ones beside its label', () => {
  const items: SettingItem[] = [
    text('gone', { hidden: true }),
    text('exportGcodeGroup'),
    {
      id: 'firmware',
      type: 'group',
      suffix: text('fold'),
      children: [text('version'), text('check', { hidden: true }), text('sign', { extra: true, hidden: true })],
    },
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

test('a misspelt field does not compile; one from elsewhere draws nothing, and a setting is a field for text', () => {
  const fields: FormItem[] = [
    // @ts-expect-error
    { name: 'power', widget: 'sldier' },
    // @ts-expect-error
    { name: 'power', widget: 'slider', visble: false },
    // @ts-expect-error
    { name: 'output', widget: 'switch', min: 1 },
    // @ts-expect-error
    { name: 'output', widget: 'switch', widgetAttrs: { min: 1 } },
  ]
  const settings: SettingItem[] = [
    // @ts-expect-error
    { id: 'beeper', type: 'swich' },
    // @ts-expect-error
    { id: 'beeper', type: 'switch', hiden: true },
    // @ts-expect-error
    { id: 'beeper', type: 'switch', attrs: { min: 1 } },
  ]
  expect(fieldKind(fields[0].widget)).toBeUndefined()
  expect(settingKind(settings[0].type)).toBe(settingKind('input'))
})

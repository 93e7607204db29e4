import { expect, test, vi } from 'vitest'
import { resolveFields } from './form/resolve-fields'
import { fieldValue, formRows } from './form/rows'
import { unitOf } from './form/units'
import type { FormItem, FormValues } from './types'
import { readMaterialChoice } from './widgets/material-message'
import { emptiedValue, plainAttrs } from './widgets/number-field'
import { currentChoice, paramChoices } from './widgets/param-choices'

vi.mock('./messages', () => ({}))
vi.mock('../components', () => ({}))

const names = (items: FormItem[], values: FormValues, layout: 'phone' | 'pad') =>
  formRows(items, values, layout).map(
    ({ item, controls }) => `${item.name}: ${controls.map((control) => control.item.name).join()}`,
  )

test('the rows follow the rules of their items, which phones read differently for buttons and columns', () => {
  const hidden = { visible: () => false }
  const items: FormItem[] = [
    { name: 'power', widget: 'slider', visible: ({ mode }) => mode === 'plane' },
    { name: 'measure', widget: 'button', ...hidden },
    {
      name: 'column',
      type: 'group',
      direction: 'column',
      ...hidden,
      childs: [
        { name: 'perimeter', widget: 'unitInput', ...hidden },
        { name: 'scan', widget: 'select', ...hidden },
        { name: 'layer', widget: 'switch' },
      ],
    },
    {
      name: 'group',
      type: 'group',
      childs: [
        { name: 'x', widget: 'unitNumber' },
        { name: 'y', ...hidden },
      ],
    },
    { name: 'curve', type: 'group', childs: [{ name: 'point', widget: 'button' }] },
  ]
  expect(names(items, { mode: 'plane' }, 'phone')).toEqual([
    'power: power',
    'measure: ',
    'perimeter: ',
    'layer: layer',
    'group: x',
    'curve: ',
  ])
  expect(names(items, { mode: 'cylinder' }, 'pad')).toEqual(['group: x', 'curve: point'])
})

test('a field without a value shows its default, on phones', () => {
  const item = { name: 'repeat', widgetAttrs: { defaultValue: 0, value: 3 } }
  expect(fieldValue(item, {}, 'phone')).toBe(3)
  expect(fieldValue(item, { repeat: 0 }, 'phone')).toBe(0)
  expect(fieldValue(item, { repeat: 0 }, 'pad')).toBe(3)
})

test('named fields come as fresh copies, with the changes of the machine, and without the hidden ones', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const list = ['greedyTsp', 'powerRange', 'unknown', { name: 'speed', widgetAttrs: { max: 25 } }, { name: 'own' }]
  const values = { supportDreedyTsp: true, pathPlanning: 'custom', bitmapEngraveMode: 'normal' }
  const items = resolveFields(list, values)
  expect(items.map(({ name }) => name)).toEqual(['dreedyTsp', 'speed', 'own'])
  expect(items[1]).toMatchObject({ widget: 'slider', widgetAttrs: { max: 25 } })
  expect(warn).toHaveBeenCalledOnce()

  items[0].label = 'changed'
  expect(resolveFields(['greedyTsp'], values)[0].label).toBe('device.common.smart_scan')
})

test('the density offers every tenth line, and above 100 every twentieth', () => {
  const [{ widgetAttrs }] = resolveFields(['density'])
  expect(widgetAttrs?.options?.map(({ value }) => value)).toEqual([
    10, 20, 30, 40, 50, 60, 70, 80, 90, 100, 120, 140, 160, 180, 200, 220, 240, 260, 280, 300,
  ])
})

test('a number field knows its unit, its decimals and what an empty entry means', () => {
  expect(unitOf({ unitExtra: '(%)' })).toBe('%')
  expect(unitOf({ unitExtra: '(%)', widgetAttrs: { unit: 'g' } })).toBe('g')
  expect(unitOf({ unitExtra: true })).toBeUndefined()
  expect(plainAttrs({ step: 0.01 }).fractionDigits).toBe(2)
  expect(plainAttrs({ digits: 0, step: 0.5 }).fractionDigits).toBe(0)

  const emptied = [{ min: 3, emptied: 'min' as const }, { min: 3, allowNull: true }, { min: 3 }, { allowEmpty: false }]
  expect(emptied.map(emptiedValue)).toEqual([3, null, undefined, undefined])
})

test('parameters are offered as the material, the user and the saved sets give them', () => {
  const plans = ['standard', 'blue', 'red'].map((planType, power) => ({ planType, power }))
  const sources = {
    material: { processingData: { CUT: plans } },
    processingType: 'CUT',
    saved: [
      { id: 'a', name: 'Mine', processingType: 'CUT', data: { power: 7 } },
      { id: 'b', name: 'Other', processingType: 'FILL', data: {} },
    ],
  }
  expect(paramChoices(sources).map(({ value }) => value)).toEqual(['blue', 'red', 'standard', 'customize', 'a'])
  const filterPlanType = (all: readonly object[], { mode }: FormValues) => (mode === 'plane' ? all.slice(0, 2) : [])
  const filtered = { ...sources, mode: 'plane', processingTypeList: [{ value: 'CUT', filterPlanType }] }
  expect(paramChoices(filtered).map(({ value }) => value)).toEqual(['blue', 'standard', 'customize', 'a'])

  expect(currentChoice('official', 'red')).toBe('red')
  expect(currentChoice('customize', 'red')).toBe('customize')
  expect(currentChoice('', '')).toBe('customize')
})

test('only trusted pages choose a material, and with values that a machine can take', () => {
  const data = {
    action: 'SelectMaterial',
    id: 7,
    matrix: { power: 900, speed: '40', repeat: -1, note: 'x' },
    power: 10,
  }
  const read = (change = {}, origin = 'https://own.example') =>
    readMaterialChoice({ origin, data: { ...data, ...change } }, ['https://own.example'])
  expect(read()).toMatchObject({ id: 7, matrix: { power: 100, speed: 40, repeat: 0 }, laser: '' })
  expect(read({ productID: 'YP209' })?.laser).toBe('laser_10W')
  expect([read({}, 'https://other.example'), read({ action: 'other' }), read({ id: '7' })]).toEqual(
    Array(3).fill(undefined),
  )
})

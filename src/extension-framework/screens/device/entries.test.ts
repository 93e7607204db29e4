import { expect, test } from 'vitest'
import type { SettingItem } from '@/kit'
import { baseCards, sectionCards } from './entries'

const item = (id: string, more: Partial<SettingItem<'text'>> = {}): SettingItem => ({ id, type: 'text', ...more })
const ids = (cards: SettingItem[][]) => cards.map((card) => card.map(({ id }) => id).join(' '))

test('settings stand sorted in their cards; a single pump gives way to its own settings', () => {
  const pump = item('airPump', { children: [item('gear', { group: 'air' })] })
  const formData = [item('beep', { sort: 2 }), item('cover', { group: 'air', sort: 1 }), item('2wTips1'), pump]
  expect(ids(sectionCards({ id: 'deviceSetting', label: '', formData }))).toEqual(['gear cover', 'beep'])
  expect(ids(sectionCards({ id: 'deviceSetting', label: '', formData: [...formData, pump] }))).toEqual([
    'cover',
    'beep',
  ])
  const usage = { id: 'workInfo', label: '', formData: [item('taskTotal'), item('hours')] }
  expect(ids(sectionCards(usage))).toEqual(['hours'])
  expect(ids(sectionCards({ ...usage, isWhole: true }))).toEqual(['taskTotal hours'])
})

test('the overview names the model where the settings hold the name', () => {
  const cards = baseCards([item('snCode'), item('name', { value: 'Cellar' }), item('other')], 'TK2')
  expect(ids(cards)).toEqual(['name', 'snCode'])
  expect(cards[0][0].value).toBe('TK2')
})

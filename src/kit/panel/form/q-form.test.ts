import { expect, test } from 'vitest'
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import type { FormItem, FormValues } from '../types'
import QForm from './QForm.vue'

test('a field can be used while the rule that disables it does not hold', async () => {
  const items: FormItem[] = [
    { name: 'measure', widget: 'button', label: 'Measure', disabled: ({ mode }) => mode === 'cylinder' },
  ]
  const draw = (values: FormValues) => renderToString(createSSRApp(QForm, { items, values }))
  expect(await draw({ mode: 'plane' })).not.toContain(' disabled')
  expect(await draw({ mode: 'cylinder' })).toContain(' disabled')
})

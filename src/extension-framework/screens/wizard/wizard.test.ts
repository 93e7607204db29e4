// @vitest-environment jsdom
import { createApp, h } from 'vue'
import { expect, test, vi } from 'vitest'
import { setLayout } from '@/kit'
import Wizard from './Wizard.vue'

test('who must not leave a wizard by accident is asked once', async () => {
  setLayout('phone')
  const answers: ((mayLeave: boolean) => void)[] = []
  const onClosed = vi.fn()
  const steps = [{ name: 'Fix' }, { name: 'Done' }]
  const mayLeave = () => new Promise<boolean>((answer) => answers.push(answer))
  const page = document.createElement('div')
  createApp(() => h(Wizard, { title: 'Lens', steps, active: 0, mayLeave, onClosed }))
    .directive('q-tooltip', {})
    .mount(page)
  const leave = () => page.querySelector<HTMLElement>('header button')!.click()
  leave()
  leave()
  answers[0](false)
  await vi.waitFor(() => {
    leave()
    expect(answers).toHaveLength(2)
  })
  expect(onClosed).not.toHaveBeenCalled()
  answers[1](true)
  await vi.waitFor(() => expect(onClosed).toHaveBeenCalledOnce())
})

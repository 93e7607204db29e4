import { expect, test, vi } from 'vitest'
import { pushSystemBack, runSystemBack } from './back-keys'
import { classBuilder } from './names'
import { addUnit } from './sizes'

test('the back key goes to the highest priority, the newest among equals, and each handler takes itself away', () => {
  expect(runSystemBack()).toBe(false)
  const calls: string[] = []
  const add = (name: string, priority?: number) =>
    pushSystemBack(() => {
      calls.push(name)
      return true
    }, priority)
  const releases = [add('old'), add('high', 5), add('higher', 5), add('new')]
  const press = () => (runSystemBack() ? calls.at(-1) : undefined)

  expect(press()).toBe('higher')
  releases[2]()
  releases[2]()
  expect(press()).toBe('high')
  releases[1]()
  expect(press()).toBe('new')
  releases[3]()
  expect(press()).toBe('old')
  releases[0]()
  expect(press()).toBeUndefined()
})

test('classes follow block, element and modifiers in order', () => {
  const bem = classBuilder('vrk-toast')
  expect(bem(['top', undefined, { html: false }, ['success', 'small']])).toBe(
    'vrk-toast vrk-toast--top vrk-toast--success vrk-toast--small',
  )
  expect(bem('text', { multi: 1, off: 0 })).toBe('vrk-toast__text vrk-toast__text--multi')
  expect([0, '50%', undefined].map(addUnit)).toEqual(['0px', '50%', undefined])
})

test('the kit speaks the language of the application', async () => {
  vi.stubGlobal('navigator', { language: 'de-AT' })
  const { kitMessage } = await import('./messages')
  expect(kitMessage('cancel')).toBe('Abbrechen')
  vi.unstubAllGlobals()
})

// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { layout } from './layout'

function resize(innerWidth: number, innerHeight: number) {
  Object.assign(window, { innerWidth, innerHeight })
  window.dispatchEvent(new Event('resize'))
  return layout.value
}

test.each([
  ['a pad upright', 744, 1133, 'pad'],
  ['a laptop whose screen is scaled', 1280, 585, 'pad'],
  ['a phone upright', 430, 932, 'phone'],
  ['the largest phone on its side', 956, 440, 'phone'],
])('%s has its look', (_device, width, height, look) => {
  expect(resize(width, height)).toBe(look)
})

test.each(['input', 'iframe'])('a pad keeps its look while its keyboard takes half of the window for an %s', (name) => {
  resize(1024, 768)
  const field = document.body.appendChild(document.createElement(name))
  field.focus()
  expect(resize(1024, 380)).toBe('pad')
  field.remove()
  expect(resize(1024, 380)).toBe('phone')
})

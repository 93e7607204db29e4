/*
 * Checks that a view state belongs to its class and ends with the page that asked for it first,
 * not with later users.
 */
import { expect, test } from 'vitest'
import { PageStack } from './view-model/page-stack'
import { BaseViewState, getViewState } from './view-state'

class Tabs extends BaseViewState<{ active: number }> {
  protected createState() {
    return { active: 0 }
  }
}
class Steps extends Tabs {}

test('pages share the values until the page that asked first is left', () => {
  const pages = PageStack.getInstance()
  for (const key of ['main', 'wizard', 'step']) pages.pushPage(key)
  const tabs = getViewState(Tabs, 'wizard')
  tabs.state.active = 2
  expect(getViewState(Tabs, 'step')).toBe(tabs)
  expect(getViewState(Steps, 'main').state.active).toBe(0)

  // Drops step only; Tabs was first asked for by wizard and stays.
  pages.popPage(1)
  expect(getViewState(Tabs, 'main')).toBe(tabs)
  // Now wizard goes, so main gets new Tabs with 0 instead of 2.
  pages.popPage(0)
  expect(getViewState(Tabs, 'main').state.active).toBe(0)
  expect(getViewState(Steps, 'wizard')).toBe(getViewState(Steps, 'main'))
})

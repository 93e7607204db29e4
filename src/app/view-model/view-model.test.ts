/*
 * Follows a counter through the store, its events and the end of its page, and checks that classes
 * of the same name stay apart. The page stack and the store are the shared singletons, so pushed
 * pages remain for later tests in this file.
 */
import { nextTick, watch } from 'vue'
import { expect, test } from 'vitest'
import { BaseViewModel } from './base-view-model'
import { classIdentity } from './class-identity'
import { PageStack } from './page-stack'
import { ViewModelStore } from './view-model-store'

class AddEvent {
  constructor(readonly amount: number) {}
}

class Counter extends BaseViewModel<{ count: number; doubled: number }, { told: object }> {
  destroyed = false
  protected createState() {
    return { count: 0, doubled: 0 }
  }
  protected setEventHandler() {
    this.registerEventHandler(AddEvent, ({ amount }) => {
      // The state has no key unknown, so updateState drops it; otherwise the toEqual below would
      // fail.
      const changes = { count: this.uiState.count + amount, unknown: 1 }
      this.updateState(changes)
      this.sendEffect({ told: {} })
      return this.uiState.count
    })
  }
  protected override initWatch() {
    // Created inside the scope of the base class, which stops it in onDestroy.
    watch(
      () => this.uiState.count,
      (count) => this.updateState({ doubled: count * 2 }),
    )
  }
  override onDestroy() {
    super.onDestroy()
    this.destroyed = true
  }
}

test('events change state, watchers follow until the page is left', async () => {
  const pages = PageStack.getInstance()
  const store = ViewModelStore.getInstance()
  for (const key of ['home', 'edit']) pages.pushPage(key)
  const key = `edit-${classIdentity(Counter)}`
  const home = store.getViewModel(`home-${classIdentity(Counter)}`, Counter)
  const edit = store.getViewModel(key, Counter)
  expect(store.getViewModel(key, Counter)).toBe(edit)
  expect(edit.sendEvent(new AddEvent(2))).toBe(2)
  expect(edit.sendEvent(new Date())).toBeUndefined()
  // The watcher runs after the event, not within it: doubled is still 0 until this tick.
  await nextTick()
  expect(edit.uiState).toEqual({ count: 2, doubled: 4 })

  // Position 0 is home, so only edit is popped.
  pages.popPage(0)
  expect(home.destroyed).toBe(false)
  expect(edit.destroyed).toBe(true)
  // The handler still answers and count becomes 3, but the stopped watcher leaves doubled at 4
  // instead of 6.
  edit.sendEvent(new AddEvent(1))
  await nextTick()
  expect(edit.uiState.doubled).toBe(4)
  expect(store.getViewModel(key, Counter)).not.toBe(edit)
})

test('two classes of one name are two', () => {
  // Each call makes a class with equal name and source text, so only the running number differs.
  const make = () => class Same extends Counter {}
  expect(classIdentity(make())).not.toBe(classIdentity(make()))
})

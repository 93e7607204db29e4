import { watch, type WatchSource } from 'vue'
import { useRoute } from 'vue-router'
import { PAGE_KEY } from '../router/config'
import { classIdentity } from './class-identity'
import { ViewModelStore, type AnyViewModel, type ViewModelClass } from './view-model-store'

/** The view model of the current page: every view of the page that asks for a class gets the same one. */
export function useViewModel<T extends AnyViewModel>(type: ViewModelClass<T>, cache = true): T {
  const pageKey = useRoute()?.query[PAGE_KEY] ?? ''
  return ViewModelStore.getInstance().getViewModel(`${pageKey}-${classIdentity(type)}`, type, cache)
}

/** Calls back on every change, and not for the first value. */
export const observeEffect = <T>(source: WatchSource<T>, callback: (value: T, previous: T | undefined) => void): void =>
  void watch(source, callback)

/*
 * Hands out view models by key and creates those that are not there yet. It listens to the page
 * stack, so popping a page removes and destroys the view models stored under its key.
 */
import type { BaseViewModel } from './base-view-model'
import { PageStack } from './page-stack'

export type AnyViewModel = BaseViewModel<any, any>
export type ViewModelClass<T extends AnyViewModel> = new () => T

/** The living view models; those of a page end with it. */
export class ViewModelStore {
  private static instance: ViewModelStore | undefined
  private readonly viewModelMap = new Map<string, AnyViewModel>()

  static getInstance(): ViewModelStore {
    ViewModelStore.instance ??= new ViewModelStore()
    return ViewModelStore.instance
  }

  private constructor() {
    PageStack.getInstance().addPopCallback((pageKey) => {
      for (const [key, viewModel] of this.viewModelMap) {
        if (!key.startsWith(pageKey)) continue
        // Removed before it is destroyed, so no lookup finds an ended view model. A Map allows
        // deletion during its iteration.
        this.viewModelMap.delete(key)
        viewModel.onDestroy()
      }
    })
  }

  getViewModel<T extends AnyViewModel>(key: string, type: ViewModelClass<T>, cache = true): T {
    // Without cache the view model is neither looked up nor stored: each call creates one, and its
    // owner has to call onDestroy.
    const stored = cache ? this.getViewModelByKey(key) : undefined
    if (stored) return stored as T
    const viewModel = new type()
    if (cache) this.viewModelMap.set(key, viewModel)
    return viewModel
  }

  getViewModelByKey(key: string): AnyViewModel | undefined {
    return this.viewModelMap.get(key)
  }

  /**
   * Compares instances, not keys; one that is not stored is left alone.
   */
  delete(viewModel: AnyViewModel): void {
    for (const [key, stored] of this.viewModelMap) {
      if (stored !== viewModel) continue
      this.viewModelMap.delete(key)
      viewModel.onDestroy()
    }
  }
}

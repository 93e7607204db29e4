import { effectScope, reactive } from 'vue'
import { useRoute } from 'vue-router'
import { PAGE_KEY } from './router/config'
import { PageStack } from './view-model/page-stack'

/**
 * A few values that several pages share, in contrast to a view model, which belongs to one page. They live until the
 * page that asked first is left for good.
 */
export abstract class BaseViewState<State extends object = object> {
  private readonly scope = effectScope(true)
  readonly state: State = this.scope.run(() => reactive(this.createState())) as State

  protected abstract createState(): State

  onDestroy(): void {
    this.scope.stop()
  }
}

type ViewStateClass<T> = new () => T

const living = new Map<ViewStateClass<unknown>, { pageKey: string; viewState: BaseViewState }>()
let isListening = false

function destroyWithPage(poppedKey: string): void {
  for (const [type, { pageKey, viewState }] of living) {
    if (pageKey !== poppedKey) continue
    living.delete(type)
    viewState.onDestroy()
  }
}

export function getViewState<T extends BaseViewState>(type: ViewStateClass<T>, pageKey: string): T {
  if (!isListening) PageStack.getInstance().addPopCallback(destroyWithPage)
  isListening = true
  const known = living.get(type)
  if (known) return known.viewState as T
  const viewState = new type()
  living.set(type, { pageKey, viewState })
  return viewState
}

/** The one instance of a class, whatever page asks; for the set-up of components. */
export const useViewState = <T extends BaseViewState>(type: ViewStateClass<T>): T =>
  getViewState(type, String(useRoute().query[PAGE_KEY] ?? ''))

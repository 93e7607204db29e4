import { effectScope, reactive, readonly, type DeepReadonly, type EffectScope } from 'vue'
import { ViewModelStore } from './view-model-store'

type EventClass<T = any> = (new (...args: any[]) => T) & { eventName?: string }

/** An event class may name itself: a minified build can give two of them one name. */
const nameOf = (type: EventClass): string => type.eventName ?? type.name

type StateRecord = Record<string, any>

/**
 * Holds a screen's state, answers the events that the screen sends, and tells it of things that happen once. It
 * outlives its view and ends when its page leaves the page stack.
 */
export abstract class BaseViewModel<State extends StateRecord = StateRecord, Effect extends StateRecord = StateRecord> {
  protected readonly _uiState: State
  readonly uiState: DeepReadonly<State>
  protected readonly _uiEffect: Partial<Effect>
  readonly uiEffect: DeepReadonly<Partial<Effect>>
  private readonly eventHandlerMap = new Map<string, (event: any) => unknown>()
  private readonly _effectScope: EffectScope

  constructor() {
    this._uiState = reactive(this.createState()) as State
    this.uiState = readonly(this._uiState) as DeepReadonly<State>
    this._uiEffect = reactive({}) as Partial<Effect>
    this.uiEffect = readonly(this._uiEffect) as DeepReadonly<Partial<Effect>>
    this.setEventHandler()
    this._effectScope = effectScope(true)
    this._effectScope.run(() => this.initWatch())
  }

  /** Every key that will ever be updated. */
  protected abstract createState(): State
  protected abstract setEventHandler(): void

  /** Watchers on what feeds the state; they end with the view model. Runs before the subclass's own fields are set. */
  protected initWatch(): void {
    // Most view models watch nothing.
  }

  protected effectWatch(run: () => void): void {
    this._effectScope.run(run)
  }

  protected registerEventHandler<T>(type: EventClass<T>, handler: (event: T) => unknown): void {
    this.eventHandlerMap.set(nameOf(type), handler.bind(this))
  }

  updateState(changes: Partial<State>): void {
    for (const key of Object.keys(changes) as (keyof State)[])
      if (this.isKey(this._uiState, key)) this._uiState[key] = changes[key] as State[typeof key]
  }

  protected isKey(record: object, key: PropertyKey): boolean {
    return key in record
  }

  /** Observers hear of changed values only: pass a fresh record each time. */
  sendEffect(changes: Partial<Effect>): void {
    Object.assign(this._uiEffect, changes)
  }

  sendEvent(event: object): any {
    return this.eventHandlerMap.get(nameOf(event.constructor as EventClass))?.(event)
  }

  release(): void {
    ViewModelStore.getInstance().delete(this)
  }

  onDestroy(): void {
    this._effectScope.stop()
  }
}

import { ref, shallowRef, type AppContext } from 'vue'

/** Context that dialogs outside the view tree share with the application, and two panes that several screens watch. */
export const appManager = {
  context: shallowRef<AppContext | null>(null),
  isShowFramingPane: ref(false),
  isShowProcessingPanel: ref(false),

  setAppContext(context: AppContext | null): void {
    appManager.context.value = context
  },
  get appContext(): AppContext | null {
    return appManager.context.value
  },
}

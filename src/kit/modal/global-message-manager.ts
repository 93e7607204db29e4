import { onBeforeMount, onBeforeUnmount } from 'vue'
import type { ShowToastOptions, ToastHandle } from '../components'
import type { ModalService } from './modal-service'
import type { MessageRequest } from './options'

export type MessageCallback = (event: { message?: MessageRequest; isDestroy?: boolean }) => void

/** Shows messages by name, so that they can be changed and taken back; screens may take over some names. */
export class GlobalMessageManager {
  private readonly ignoredKeys = new Set<string>()
  private readonly callbacks = new Map<string, MessageCallback>()
  private readonly toasts = new Map<string, ToastHandle>()

  constructor(private readonly modal: Pick<ModalService, 'showMessage' | 'showVrkToast'>) {}

  /** Messages of these names go to the screen that asked for them, or nowhere. */
  addIgnoreGlobalShowKeys(...keys: string[]): void {
    for (const key of keys) this.ignoredKeys.add(key)
  }

  addMessageCallback(key: string, callback: MessageCallback): void {
    this.callbacks.set(key, callback)
  }

  /** Removes the callback of a key; a given one only while it is still the key's. */
  removeMessageCallback(key: string, callback?: MessageCallback): void {
    if (!callback || this.callbacks.get(key) === callback) this.callbacks.delete(key)
  }

  showGlobalMessage(message: MessageRequest): void {
    const { key } = message
    if (key && this.ignoredKeys.has(key)) this.callbacks.get(key)?.({ message })
    else this.keep(key, this.modal.showMessage(message))
  }

  /** Changes the text of the toast with this id while it is open. */
  showRouteMessage(options: ShowToastOptions): ToastHandle {
    const open = this.toasts.get(options.uniqueId ?? '')
    if (!open) return this.keep(options.uniqueId, this.modal.showVrkToast(options))
    open.message = options.message
    return open
  }

  destroyMessage({ key }: { key: string }): void {
    const callback = this.callbacks.get(key)
    if (callback) return callback({ isDestroy: true })
    this.toasts.get(key)?.close()
    this.toasts.delete(key)
  }

  private keep(key: string | undefined, toast: ToastHandle): ToastHandle {
    if (!key) return toast
    this.toasts.set(key, toast)
    toast.onGone = () => {
      if (this.toasts.get(key) === toast) this.toasts.delete(key)
    }
    return toast
  }
}

/** Gives the calling component the messages of one name while it is mounted. */
export function useMessage(manager: GlobalMessageManager, key: string, handler: MessageCallback): void {
  onBeforeMount(() => manager.addMessageCallback(key, handler))
  onBeforeUnmount(() => manager.removeMessageCallback(key, handler))
}

import { SYSTEM_EVENT } from '@/common/enums'
import { messageServices, type KeepAliveRecord } from '../messages/message-services'
import { BaseExt } from './base-ext'
import type { GlobalMessage, HostContexts } from './host-types'
import type { ExtensionConfig, SpeedLimit } from './types'

type MessageType = NonNullable<GlobalMessage['type']>

/** Messages to the user. */
export abstract class MessageExt extends BaseExt {
  readonly message = Object.fromEntries(
    (['info', 'success', 'warning', 'error', 'loading'] as const).map((icon) => [
      icon,
      (msg: string) => this.showMsgToast({ msg, icon }),
    ]),
  ) as Record<MessageType, (key: string) => void>

  constructor(config: ExtensionConfig, contexts: HostContexts) {
    super(config, contexts)
    this.on(SYSTEM_EVENT.SET_KEEP_ALIVE_MESSAGE, (record?: KeepAliveRecord | string) => {
      const message = typeof record === 'string' ? { content: record } : record
      if (!message?.content) this.cleanKeepAliveMessage()
      else if (message.scene !== 1) this.showKeepAliveMessage(message)
    })
  }

  get logger() {
    return this.deviceContext.logger
  }

  get formatMsg() {
    return this.appContext.formatMsg
  }

  showMsgToast({ msg, icon }: { msg: string; icon: MessageType }): void {
    this.showMessage({ key: msg, contentI18nKey: msg, type: icon })
  }

  showMessage(message: GlobalMessage): void {
    this.appContext.showMessage(message)
  }

  destroyMessage(key: string, immediateClose?: boolean): void {
    this.appContext.destroyMessage(key, immediateClose)
  }

  /** Shows a message as long as the user stays on one of the pages. */
  showRouteMessage(message: GlobalMessage, routes: string[] = ['editor']): void {
    const { router } = this.appContext
    const name = router.currentRoute.value?.name
    if (!name) return this.logger.error('no route to bind a message to')
    if (routes.includes(name)) this.showMessage(message)
    this.releaseRoute?.()
    this.releaseRoute = router.afterEach((to: { name?: string }) => {
      if (!routes.includes(String(to.name))) this.destroyMessage(message.key)
    })
  }
  private releaseRoute: (() => void) | undefined

  showKeepAliveMessage(record: KeepAliveRecord): void {
    messageServices.showKeepAlive?.(record)
  }

  cleanKeepAliveMessage(): void {
    messageServices.closeKeepAlive?.()
  }

  getSpeedScopeByPowerAndProcessingType(power: unknown, type: string): SpeedLimit | undefined {
    const rows = (this.config.deviceMetaData?.speed?.LASER_PLANE ?? []).filter((row) => row.type === type)
    return rows.find((row) => row.power.includes(Number(power))) ?? rows[0]
  }

  override dispose(): void {
    this.releaseRoute?.()
    super.dispose()
  }
}

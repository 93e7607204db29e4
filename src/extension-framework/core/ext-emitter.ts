import EventEmitter from 'eventemitter3'
import { CONNECT_TYPE } from '@/common/enums'
import type { ProtocolEntry } from '@/common/protocol'
import type { DeviceError, ExtensionConfig, ProcessingArea } from './types'

/** An extension tells its news by events, and answers questions about its model. */
export abstract class ExtEmitter extends EventEmitter<string> {
  constructor(public config: ExtensionConfig) {
    super()
  }

  abstract get networkProtocols(): ProtocolEntry[]
  abstract get serialProtocols(): ProtocolEntry[]

  get id(): string {
    return this.config.id
  }

  get hooks(): Record<string, any> | undefined {
    return this.config.gcodeHooks
  }

  get contentId(): string | undefined {
    return this.config.firmwareContentId
  }

  get deviceExceptions(): DeviceError[] {
    return this.config.deviceExceptions ?? []
  }

  get exceptionsKeys(): string[] {
    return this.deviceExceptions.map(({ code }) => code)
  }

  getExceptionsByKey(code: string): DeviceError | undefined {
    return this.deviceExceptions.find((error) => error.code === code)
  }

  get processingArea(): ExtensionConfig['processingArea'] {
    return this.config.processingArea
  }

  get baseProcessingArea(): ProcessingArea {
    return this.processingArea.base
  }

  getProcessingAreaByKey(key: string): ProcessingArea {
    return this.processingArea.data.find((area) => area.key === key) ?? this.baseProcessingArea
  }

  /** The model's call table for a kind of connection. */
  getProtocolConfig(connectType: string): ProtocolEntry[] | undefined {
    if (connectType === CONNECT_TYPE.SERIAL) return this.serialProtocols
    return Object.hasOwn(CONNECT_TYPE, connectType) ? this.networkProtocols : undefined
  }
}

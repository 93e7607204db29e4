import type { ReportFault } from '@/common/faults'

export interface WorkerRequestMessage {
  type: string
  data?: unknown
  reqId: string
}

export interface WorkerReplyMessage {
  type: string
  reqId: string
  data?: unknown
  error?: unknown
}

export interface PoolTaskMessage {
  type: string
  params: unknown[]
  pid: string
}

export interface PoolReplyMessage {
  success: boolean
  pid?: string
  data: unknown
  error?: unknown
}

/** Data whose buffers leave with it for the other thread, in place of copies. */
export class HandedOver {
  constructor(
    readonly data: unknown,
    readonly buffers: Transferable[],
  ) {}

  /** What is not handed over is copied. */
  static of = (data: unknown) => (data instanceof HandedOver ? data : new HandedOver(data, []))
}

/** A fault that a worker survived, for the log of the page. */
export interface WorkerFaultMessage {
  type: 'fault'
  fault: Parameters<ReportFault>
}

export type WorkerFactory = () => Worker

/** Errors cross between threads as text. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))

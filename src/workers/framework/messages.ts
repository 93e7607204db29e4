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

/** A result whose buffers leave the worker with it, in place of copies. */
export class HandedOver {
  constructor(
    readonly data: unknown,
    readonly buffers: Transferable[],
  ) {}
}

/** A fault that a worker survived, for the log of the page. */
export interface WorkerFaultMessage {
  type: 'fault'
  fault: Parameters<ReportFault>
}

export type WorkerFactory = () => Worker

/** Errors cross between threads as text. */
export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))

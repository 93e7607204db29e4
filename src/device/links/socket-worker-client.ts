import { WorkerBasic } from '@/workers/framework/worker-basic'

const OPENING_TIME = 8000

const startWorker = () => new Worker(new URL('./socket-worker.ts', import.meta.url), { type: 'module' })

/** One machine's socket, in a worker of its own. */
export class SocketWorkerClient extends WorkerBasic {
  constructor() {
    super(startWorker)
  }

  protected override get restarts(): boolean {
    return false
  }

  async create(url: string, isHeartbeat = false): Promise<void> {
    try {
      await this.request({ type: 'createSocket', data: { url, isHeartbeat } }, OPENING_TIME)
    } catch (error) {
      this.close()
      this.destroy()
      throw error
    }
  }

  close(): void {
    this.request({ type: 'closeSocket' }).catch(() => undefined)
  }
}

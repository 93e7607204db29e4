/*
 * Gathers cache recordings and sends them as one batch, with the project as JSON text, to a
 * worker. A batch that fails returns to the front of the queue, ahead of newer recordings, so the
 * next call sends everything in order.
 */
import type { CacheRecording, CacheUpdate } from '../algorithms/project-cache'
import { WorkerPool } from '../framework/worker-pool'

export class ProjectCacheHelper extends WorkerPool {
  private pendingTask: CacheRecording[] = []

  constructor() {
    super(() => new Worker(new URL('../scripts/cache-worker.ts', import.meta.url), { type: 'module' }), 1)
  }

  appendTask(recordings: CacheRecording | CacheRecording[]): void {
    this.pendingTask.push(...[recordings].flat())
  }

  async fetchProjectCacheUpdateInfo(project: object): Promise<CacheUpdate | undefined> {
    const recordings = this.pendingTask
    // Emptied before the wait, so that recordings appended meanwhile start a new list.
    this.pendingTask = []
    try {
      return await this.executeTask<CacheUpdate | undefined>({
        type: 'fetchProjectCacheUpdateInfo',
        params: [recordings, JSON.stringify(project)],
      })
    } catch (error) {
      // The changes are still to be brought in.
      this.pendingTask.unshift(...recordings)
      throw error
    }
  }
}

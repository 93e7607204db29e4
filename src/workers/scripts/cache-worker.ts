/*
 * Serves one pool task that passes recordings and project on to `updateProjectCache`.
 */
import { updateProjectCache, type CacheRecording } from '../algorithms/project-cache'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({
  fetchProjectCacheUpdateInfo: (recordings: CacheRecording[], project: string) =>
    updateProjectCache(recordings, project),
})

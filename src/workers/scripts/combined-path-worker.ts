import { groupOddEven } from '../algorithms/group-paths'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({
  combinedPath(documents: string[]) {
    try {
      return groupOddEven(documents)
    } catch (error) {
      // The outlines are of use without their holes, too.
      console.error(error)
      return documents
    }
  },
})

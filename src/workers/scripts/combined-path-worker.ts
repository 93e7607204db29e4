import { reportFault } from '@/common/faults'
import { groupOddEven } from '../algorithms/group-paths'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({
  combinedPath(documents: string[]) {
    try {
      return groupOddEven(documents)
    } catch (error) {
      // The outlines are of use without their holes, too.
      reportFault('Outlines keep their holes apart:', error)
      return documents
    }
  },
})

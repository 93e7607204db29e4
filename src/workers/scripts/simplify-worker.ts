/*
 * Serves path simplification as a pool task that survives failures.
 */
import { reportFault } from '@/common/faults'
import { simplifyPath } from '../algorithms/simplify-path'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({
  simplifyPath(path: string, threshold?: number, smoothAngle?: number, repeatTime?: number) {
    try {
      // A method's shorthand name is not in scope in its body, so this calls the import and not
      // itself.
      return simplifyPath(path, threshold, smoothAngle, repeatTime)
    } catch (error) {
      // The page logs the fault, while the task itself is fulfilled with null.
      reportFault('A path was not simplified:', error)
      return null
    }
  },
})

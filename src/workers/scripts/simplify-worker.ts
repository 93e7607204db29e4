import { simplifyPath } from '../algorithms/simplify-path'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({
  simplifyPath(path: string, threshold?: number, smoothAngle?: number, repeatTime?: number) {
    try {
      return simplifyPath(path, threshold, smoothAngle, repeatTime)
    } catch (error) {
      console.error(error)
      return null
    }
  },
})

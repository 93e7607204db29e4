import { groupOddEven } from '../algorithms/group-paths'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({ combinedPath: groupOddEven })

/*
 * Answers `boolOp` requests, awaiting PathKit within each one so that a failed load becomes an
 * error reply.
 */
import { loadPathKit } from '@/geometry/path/path-kit'
import { booleanPaths, type PathOpData } from '../algorithms/boolean-paths'
import { WorkerServer } from '../framework/worker-server'

new WorkerServer({ boolOp: async (data: PathOpData) => booleanPaths(await loadPathKit(), data) })

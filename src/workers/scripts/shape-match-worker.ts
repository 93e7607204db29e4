/*
 * Answers `getShapeMatchResult` requests by passing their data to `placeOnShapes`.
 */
import { placeOnShapes } from '../algorithms/place-on-shapes'
import { WorkerServer } from '../framework/worker-server'

new WorkerServer({ getShapeMatchResult: placeOnShapes })

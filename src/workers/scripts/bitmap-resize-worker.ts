/*
 * Answers `imageProcess` requests by passing their data straight to `resizeBitmap`.
 */
import { resizeBitmap } from '../algorithms/resize'
import { WorkerServer } from '../framework/worker-server'

new WorkerServer({ imageProcess: resizeBitmap })

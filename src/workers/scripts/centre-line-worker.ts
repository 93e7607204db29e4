/*
 * Offers two centre-line functions as pool tasks, with `params` as their arguments in order.
 */
import { fixTransparentPixels, traceCentreLine } from '../algorithms/centre-line'
import { PoolWorkerServer } from '../framework/worker-server'

new PoolWorkerServer({ fixTransparentPix: fixTransparentPixels, genCenterTrace: traceCentreLine })

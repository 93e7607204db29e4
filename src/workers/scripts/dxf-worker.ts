/*
 * Answers `convert` and `preprocess` requests, each handler receiving the request's data whole.
 */
import { convertDxfToSvg, preprocessDxf } from '../dxf/convert'
import { WorkerServer } from '../framework/worker-server'

new WorkerServer({ convert: convertDxfToSvg, preprocess: preprocessDxf })

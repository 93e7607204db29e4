/*
 * Sends real requests to the web workers and returns the answers for a test to judge. One function
 * measures how soon a tracer is free again after a cancelled task; the other asks several clients
 * in turn and checks that one of them still answers after a failed request.
 */
import { PotraceHelper } from '@/workers/clients/trace-clients'
import { ClipperHelper, OutlineHelper } from '@/workers/clients/outline-clients'
import { PathSimplifyHelper, SkPathHelper } from '@/workers/clients/path-clients'
import { DxfWorkerClient } from '@/workers/dxf/dxf-helper'
import { WorkerBasic } from '@/workers/framework/worker-basic'

class CameraWorkerClient extends WorkerBasic {
  constructor() {
    // The URL is written out inside the Worker call because bundlers such as Vite find a worker's
    // script by this very pattern.
    super(() => new Worker(new URL('../../src/workers/scripts/camera-worker.ts', import.meta.url), { type: 'module' }))
  }
}

const OPTIONS = { aberrationThreshold: 100, turdsize: 2, alphamax: 1, layeredByColor: true }

/** Black specks on white; ever more of them take ever longer to trace. */
function picture(size: number, step: number) {
  const image = new ImageData(size, size)
  // This makes the alpha opaque as well, and the specks then clear only the three colour bytes.
  // With step 6 each speck is 3 by 3 pixels, so a size of 3000 holds 500 by 500 of them.
  image.data.fill(255)
  for (let y = 0; y < size; y++)
    for (let x = 0; x < size; x++)
      if (x % step < step / 2 && y % step < step / 2) image.data.fill(0, 4 * (y * size + x), 4 * (y * size + x) + 3)
  return image
}

/** Cancels a trace in the middle of its longest task and asks for a small one at once. */
export async function cancelTrace() {
  const helper = new PotraceHelper()
  const cancels = new Map<string, () => void>()
  const long = helper.convertToSvgPath(picture(3000, 6), OPTIONS, (type, cancel) => cancels.set(type, cancel))
  // Each task hands over its cancel function under its type, so the loop waits until findPath has
  // begun. The timer resolves to undefined; any other result means that the trace finished before
  // it could be cancelled.
  while (!cancels.has('findPath')) {
    const result = await Promise.race([long, new Promise((resolve) => setTimeout(resolve, 5))])
    if (result !== undefined) throw new Error('the trace ended too early')
  }
  await new Promise((resolve) => setTimeout(resolve, 100))
  const started = performance.now()
  cancels.get('findPath')!()
  const cancelled = await long
  const cancelTime = performance.now() - started
  // The same helper is asked again, and nextTime counts from the cancel, so it includes the wait
  // for the cancelled trace.
  const next = await helper.convertToSvgPath(picture(60, 60), OPTIONS)
  return { cancelled, cancelTime, next, nextTime: performance.now() - started }
}

/** One answer of each kind of worker that has a library of its own. */
export async function askAll(drawing: string) {
  const square = 'M0 0H10V10H0Z'
  const path = new SkPathHelper()
  const clipper = new ClipperHelper()
  const dxf = new DxfWorkerClient()
  const camera = new CameraWorkerClient()
  const outline = new OutlineHelper()
  try {
    // The points come as (0,0), (0,10), (10,0), (10,10). The area request swaps the last two to
    // walk round the square; in the given order the outline would cross itself.
    const points = [0, 10].flatMap((x) => [0, 10].map((y) => ({ x, y })))
    // The requests run one after the other. The unknown type is expected to reject and is kept as
    // text, and the union after it goes to the same client to show that it still works.
    return {
      union: await path.boolOp({ op: 'union', pathInfos: [[square, null, 'nonzero']] }),
      simple: await new PathSimplifyHelper().simplifyPath(square),
      area: await clipper.area({ points: [points[0], points[1], points[3], points[2]] }),
      grown: await outline.svgPathDilate(`<svg><path d="${square}"/></svg>`, 1),
      drawing: await dxf.preprocess(drawing),
      anchor: await camera.request({
        type: 'printMatchAnchorParam',
        data: { data: new Uint8Array(400), width: 10, height: 10 },
      }),
      fault: await path.request({ type: 'unknown' }).catch(String),
      again: (await path.boolOp({ op: 'union', pathInfos: [[square, null, 'nonzero']] })) !== null,
    }
  } finally {
    // Runs also when a request throws, so a failure does not leave these clients behind.
    for (const client of [path, clipper, dxf, camera, outline]) client.destroy()
  }
}

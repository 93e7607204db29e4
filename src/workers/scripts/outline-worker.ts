/*
 * Answers requests that turn displays or SVG text into outlines, widened or united where asked.
 */
import { displaysToPath, type OutlinedDisplay } from '../algorithms/display-path'
import { dilatePath, outlineOf, unitePaths } from '../algorithms/offset-polygons'
import { documentPath } from '../algorithms/trace-document'
import { WorkerServer } from '../framework/worker-server'

new WorkerServer({
  genVectorZeroOffsetPath: ({ vectorDisplays }: { vectorDisplays: OutlinedDisplay[] }) =>
    displaysToPath(vectorDisplays),
  // Takes the same way as `genVectorCloseSvg`, but with an offset fixed at 0.
  getRemoveSmallAreaSvg: ({ svg }: { svg: string }) => outlineOf(svg, 0),
  genVectorCloseSvg: ({ svg, offset }: { svg: string; offset: number }) => outlineOf(svg, offset),
  // `dilatePath` works on a path, so the document is first reduced to one.
  dilateDocument: ({ svg, offset }: { svg: string; offset: number }) => dilatePath(documentPath(svg), offset),
  getUniteResult: ({ svgList }: { svgList: string[] }) => unitePaths(svgList),
})

/*
 * Writes displays as one SVG document, or as a small document for each display. The full export
 * fills in defaults, ends running edit modes and resolves the query; thumbnails skip these steps
 * and hand over their own options. Both then meet in exportDisplaysSVG, which filters, sorts and
 * serialises the displays, works out the view box and renders the document.
 */
import { merge } from 'es-toolkit'
import { reportFault } from '@/common/faults'
import type { Rect } from '@/geometry'
import type { Display, SVGDataOptions } from '../../scene/display/display'
import type { DisplayType } from '../../scene/display/types'
import {
  fitSVGViewBox,
  renderSVGDocument,
  serializeSVGNode,
  type SVGDocumentOptions,
  type ViewBoxOptions,
} from '../../scene/svg/document'
import type { DisplayQuery } from '../page'
import type { CanvasParts } from '../parts'
import { byZOrder } from '../z-order'

interface SVGExportOptions extends Pick<SVGDocumentOptions, 'unit' | 'svgProps' | 'styleChildren'> {
  objs?: DisplayQuery
  getDataOptions?: SVGDataOptions
  excludeHidden?: boolean
  sortByZOrder?: boolean
  autoEndEditMode?: boolean
  frame?: ViewBoxOptions & { box?: 'content' | 'viewport' | Rect }
  template?: Parameters<typeof renderSVGDocument>[1]
}

const DEFAULTS = {
  objs: 'all' as DisplayQuery,
  getDataOptions: { fractionPrecision: 6, fillStrokeExportMode: 'as-stroke' as const },
  sortByZOrder: true,
  autoEndEditMode: true,
  frame: { box: 'content' as const },
}

/** The page, or some of its elements, as an SVG document. */
export function exportSVG(canvas: CanvasParts, given: SVGExportOptions = {}) {
  // The defaults are cloned deeply because merge also writes into nested objects such as frame,
  // and one export would otherwise change the defaults of the next.
  const options = merge(structuredClone(DEFAULTS), given) as SVGExportOptions
  // Set after the merge, so coordinates are relative to the viewport even if the caller named
  // another object.
  options.getDataOptions = { ...options.getDataOptions, relativeObj: canvas.viewport }
  if (options.autoEndEditMode) canvas.modes.finishCurMode()
  return exportDisplaysSVG(canvas, canvas.page.resolve(options.objs), options)
}

function exportDisplaysSVG(
  canvas: Pick<CanvasParts, 'viewport'>,
  given: readonly Display[],
  options: SVGExportOptions,
) {
  // The filter makes a new array, so the sort below leaves the caller's list as it was.
  const displays = given.filter(({ visible }) => visible || !options.excludeHidden)
  // Thumbnails arrive without the merged defaults, so a missing value has to mean true here as
  // well.
  if (options.sortByZOrder ?? true) displays.sort(byZOrder)
  const objTypeCounts: Partial<Record<DisplayType, number>> = {}
  const parts: string[] = []
  for (const display of displays) {
    // Each element has its own try: one that throws is reported and left out of the markup and the
    // counts, and the others are still written. It stays in displays, though, and so still counts
    // towards the content bounds.
    try {
      parts.push(serializeSVGNode(display.getSVGData(options.getDataOptions)))
      objTypeCounts[display.type] = (objTypeCounts[display.type] ?? 0) + 1
    } catch (error) {
      reportFault('An element could not be written as SVG', display.id, error)
    }
  }
  const { box = 'content', ...frame } = options.frame ?? {}
  const { worldWidth, worldHeight } = canvas.viewport
  const content =
    box === 'viewport'
      ? { x: 0, y: 0, width: worldWidth, height: worldHeight }
      : box === 'content'
        ? canvas.viewport.boundsInWorld(displays)
        : box
  const { width, height, viewBox } = fitSVGViewBox(content, frame)
  const { unit, svgProps, styleChildren } = options
  const data = renderSVGDocument(
    {
      content: parts.join('\n'),
      contentWidth: width,
      contentHeight: height,
      viewBox,
      unit,
      svgProps,
      styleChildren,
    },
    options.template,
  )
  return { data, objTypeCounts }
}

/** Small drawings for the list of elements. */
export function exportThumbnails(
  canvas: Pick<CanvasParts, 'viewport' | 'page'>,
  query: DisplayQuery = 'all',
  options: SVGExportOptions = {},
): { thumbnail: string; id: string }[] {
  // Options are spread and not merged, so a given frame replaces the whole 16 by 16 one, padding
  // included.
  const thumbnail: SVGExportOptions = {
    getDataOptions: { relativeObj: canvas.viewport, fillStrokeExportMode: 'as-is', fillAlwaysAddStroke: true },
    unit: 'px',
    frame: { width: 16, height: 16, padding: 0.5 },
    ...options,
  }
  // Each display is framed by its own bounds, so small and large elements alike are fitted to the
  // same frame.
  return canvas.page.resolve(query).map((display) => ({
    thumbnail: exportDisplaysSVG(canvas, [display], thumbnail).data,
    id: display.id,
  }))
}

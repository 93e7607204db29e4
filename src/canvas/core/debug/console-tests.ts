/*
 * Puts test functions on the global object, to be called by hand from the browser console. They
 * read records of the selected displays, run the functions that work on records alone, and set the
 * outcome beside what the live canvas gives, as console output, assertions or preview pictures.
 * The canvas and the selection come from global variables that must be set before a call. Several
 * tests import copies and so leave new displays on the page.
 */
import {
  boundsToRectangle,
  convertBounds,
  createMatrix,
  getMatrixRelativeTo,
  getPathBBox,
  PathData,
  type Matrix2D,
  type Rect,
} from '@/geometry'
import { getDisplayBounds } from '../../scene/display/bounds'
import type { Display } from '../../scene/display/display'
import type { GraphicsDisplay } from '../../scene/display/graphics'
import { DISPLAY_TYPE, type DisplayJSON } from '../../scene/display/types'
import { batchCreateByJSON } from '../../scene/json/batch'
import { BATCH_CREATE_TYPE, type BatchParams, type BatchType } from '../../scene/json/batch-creator'
import { getCanvasDataByJSON } from '../../scene/json/job-data'
import { calcJSONBounds, calcJSONGroupBounds, displayJSONToPathData } from '../../scene/json/outline'
import { calcFitAndAlignCenterMatrix, transformJSON, type FitMode } from '../../scene/json/place'
import { drawJSONonCanvas } from '../../scene/json/preview'
import { completeTextJSON } from '../../scene/json/text'
import { importRecords } from '../actions/import'
import type { DCanvas } from '../d-canvas'
import { getCanvasData } from '../export/job-data'
import { comparePathBounds, previewGraphics } from '../../scene/debug/preview'

/** Global variables of the functions: a developer's canvas, and what is selected on it. */
interface Bench {
  /**
   * Selected serves most tests, Current those that look at a single display, and Objs the export
   * test; a test whose variable is unset fails at its first access.
   */
  Selected: Display[]
  Current: GraphicsDisplay
  Objs: Display[]
  dcanvas: DCanvas
}
/**
 * Just a typed view of the global object: nothing is assigned here, and the variables are read at
 * the moment of a call.
 */
const bench = globalThis as unknown as Bench

const label = {
  subTitleScale: 0.7,
  fontSizeScale: 0.2,
  coordinateSpace: 5,
  coordinateLabelSpace: 5,
  minFontSize: 3.95,
  minSubTitleSize: 3.95,
}
/**
 * The linear preset asks for 5 rows and 5 columns and brings five labels for each axis. The radial
 * one has 8 copies at a step of 45: 8 * 45 = 360, so the last, at 315, does not fall on the first.
 */
const PRESETS: Record<'linear' | 'radial', { type: BatchType; params: BatchParams }> = {
  linear: {
    type: BATCH_CREATE_TYPE.LINER,
    params: {
      rowNum: 5,
      rowSpace: 3,
      colNum: 5,
      colSpace: 3,
      title: 'Score Test-Quorvel TK3',
      label,
      xCoordinate: { direction: 1, title: 'Power(%)', label: [10, 33, 55, 78, 100] },
      yCoordinate: { direction: 0, title: 'Speed(mm/s)', label: [80, 63, 45, 28, 10] },
    },
  },
  radial: {
    type: BATCH_CREATE_TYPE.RADIAL,
    params: { x: 138.95173552852344, y: 67.2674601510067, copies: 8, start: 0, step: 45, rotateSelf: true },
  },
}

/**
 * Moves that testTransformJSON takes by name. The point (10, 20) goes to (110, 20), to (30, 60)
 * and to (130, 60): in the last one the shift of 100 is not scaled.
 */
const MOVES: Record<string, Matrix2D> = {
  translate: createMatrix(1, 0, 0, 1, 100, 0),
  scale: createMatrix(3, 0, 0, 3),
  scale_translate: createMatrix(3, 0, 0, 3, 100, 0),
}
/**
 * The fields of a record that testTransformJSON compares.
 */
const PLACE = ['x', 'y', 'width', 'height', 'offsetX', 'offsetY', 'graphicX', 'graphicY'] as const

/**
 * Records are taken relative to the viewport, so they hold world coordinates, whatever the zoom
 * is.
 */
const selected = (texture = false) =>
  bench.Selected.map((display) => display.toJSON(bench.dcanvas.viewport, { texture }))
const workArea = (): Rect => {
  const { worldWidth: width, worldHeight: height } = bench.dcanvas.viewport
  return { x: 0, y: 0, width, height }
}
const groupBounds = (records: DisplayJSON[]) => boundsToRectangle(calcJSONGroupBounds(records))
/**
 * Imports the records under new ids, so that they do not clash with their originals, and without a
 * history step. Reading them back shows what the canvas made of them, and not just what was put
 * in.
 */
const addCopies = (records: DisplayJSON[]) =>
  bench.dcanvas.page.toJSON(importRecords(bench.dcanvas, records, { makesStep: false, createNewID: true }))

/**
 * The default is evaluated at the call, so it is the selection of that moment. The timer covers
 * the drawing and leaves the preview out.
 */
async function testDrawJSONonCanvas(records = selected(true)) {
  console.time('[ jsonToCanvas ]')
  const canvas = await drawJSONonCanvas(records)
  console.timeEnd('[ jsonToCanvas ]')
  previewGraphics(canvas, { autoOpen: true })
  return canvas
}

interface BatchTest {
  jsons?: DisplayJSON[]
  preset?: keyof typeof PRESETS
  fitViewport?: boolean
  previewType?: 'both' | 'import' | 'draw'
}

function testBatchCreateByJSON(options: BatchTest = {}) {
  const { jsons = selected(true), preset = 'linear', fitViewport = true, previewType = 'both' } = options
  // Without fitViewport no area is passed on, and the batch is laid out without regard to the
  // page.
  const result = batchCreateByJSON({ jsons, ...PRESETS[preset], fitArea: fitViewport ? workArea() : undefined })
  console.log(result)
  // "both" passes this condition and the next; "import" and "draw" each fail one of them. The
  // drawing is not awaited, so the result returns before the preview opens.
  if (previewType !== 'draw') addCopies(result.displayJSONs)
  if (previewType !== 'import') void testDrawJSONonCanvas(result.displayJSONs)
  return result
}

/** Tries what is told of displays without a canvas against the canvas itself. */
export const consoleTests = {
  testDrawJSONonCanvas,
  testBatchCreateByJSON,

  testJSONFns() {
    const jsons = selected()
    testBatchCreateByJSON({ jsons })
    const text = jsons.find(({ type }) => type === DISPLAY_TYPE.TEXT)
    if (!text) return
    const { id, type, angle, x, y, style } = text
    // Cuts the text record down to a few fields, to see what completeTextJSON fills in again. It
    // gets a clone, so that the reduced record can be printed beside the result unchanged.
    const reduced = { id, type, text: text.text, angle, x, y, style: { fontSize: style?.fontSize } }
    console.log(reduced, completeTextJSON(structuredClone(reduced) as DisplayJSON))
  },

  testCalcJSONBounds() {
    const { Current: display, dcanvas } = bench
    const record = display.toJSON(dcanvas.viewport)
    const matrix = getMatrixRelativeTo(display, dcanvas.viewport)
    const path = display.toPathString()
    // Five ways to the box of one display. The second and the last use the record alone, the
    // others the display or its path, so a box that stands apart shows which way of reckoning
    // differs.
    const compareBounds = [
      convertBounds(dcanvas.viewport, display.getRealBounds()),
      calcJSONBounds(record, { matrixTarget: 'path' }),
      getPathBBox(new PathData().addString(path).transform(matrix).toString()),
      getDisplayBounds(display, dcanvas.viewport),
      calcJSONBounds(record, { matrixTarget: 'bounds' }),
    ]
    return comparePathBounds(path, { matrix, showBounds: true, compareBounds })
  },

  testCalcJSONGroupBounds: () => console.log(groupBounds(selected())),

  testPathBBox() {
    const matrix = getMatrixRelativeTo(bench.Current, bench.dcanvas.viewport)
    const path = bench.Current.toPathData().transform(matrix).toString()
    console.log(comparePathBounds(path), getPathBBox(path))
  },

  async testTransformJSON(move?: Matrix2D | string) {
    // Takes a name from MOVES or a matrix; with neither, the matrix is the one createMatrix gives
    // by default.
    const matrix = (typeof move === 'string' ? MOVES[move] : move) ?? createMatrix()
    const displayJSONs = selected(true)
    // Works on clones, so that the records in displayJSONs remain as the state before the move.
    const newJSONs = displayJSONs.map((record) => transformJSON(structuredClone(record), matrix))
    const added = addCopies(newJSONs)
    // The three states are paired by index, which relies on the import giving back as many records
    // in the same order.
    const comparation = displayJSONs.map((before, i) => ({ before, after: newJSONs[i], imported: added[i] }))
    for (const { before, after, imported } of comparation)
      for (const field of PLACE) {
        // A field that the imported record lacks does not apply to its type and is passed over.
        if (!(field in imported)) continue
        const values = [before, after, imported].map((record) => (record as unknown as Record<string, unknown>)[field])
        // The import must keep the moved values exactly: the comparison is strict and allows no
        // rounding.
        console.assert(values[1] === values[2], field, values)
        // Without a move the transformation itself must change nothing, so the first two states
        // are compared as well.
        if (!move) console.assert(values[0] === values[1], field, values)
      }
    console.log(comparation)
    previewGraphics(await drawJSONonCanvas(newJSONs), { title: 'Transform by data' })
    previewGraphics(await drawJSONonCanvas(added), { title: 'Import to canvas' })
    return { displayJSONs, newJSONs, comparation }
  },

  testFitAndAlignCenterJSON(mode?: FitMode) {
    const records = selected(true)
    const before = groupBounds(records)
    // One matrix is reckoned from the common box and applied to each record, so the displays keep
    // their places relative to one another.
    const matrix = calcFitAndAlignCenterMatrix(before, workArea(), mode)
    const moved = records.map((record) => transformJSON(structuredClone(record), matrix))
    console.log(Object.values(matrix), before, groupBounds(moved))
    addCopies(moved)
  },

  // Gives the job data from the canvas and from records side by side and leaves the comparison to
  // the caller. The two can match only if Objs holds the displays that the canvas exports.
  async testGetCanvasDataByJSON() {
    const { Objs, dcanvas } = bench
    const displayJSONs = Objs.map((display) => display.toJSON(dcanvas.viewport, { texture: true }))
    return { expected: await getCanvasData(dcanvas), actual: await getCanvasDataByJSON({ displayJSONs }) }
  },

  testJSONToPathStr(records: DisplayJSON[]) {
    // Records of other types are dropped; the outlines of the texts are joined into one path
    // string.
    const texts = records.filter(({ type }) => type === DISPLAY_TYPE.TEXT)
    const result = { pathStr: texts.map((record) => displayJSONToPathData(record).toString()).join(' ') }
    console.log(result)
    return result
  },
}

// Runs on import: the functions become globals under their own names and replace globals of the
// same name.
Object.assign(globalThis, consoleTests)

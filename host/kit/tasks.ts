/*
 * Gathers the kit's functions in one object, whose keys are the names by which `KitThreads` asks
 * for them. A call's name and arguments are posted to a worker thread, so the arguments must be
 * values that can be cloned, not functions.
 */
import { calibrateCamera, correctBedPhoto } from './cameras/correct'
import { findPieces } from './cameras/like-pieces'
import { measureSpot } from './cameras/light-spot'
import { checkTabs, closeDrawing, dilateDrawing } from './drawings'
import { estimateTime } from './estimate-time'
import { generateGcode } from './generate-gcode'
import { writePrintData } from './ink/separate'
import { convertPicture, ditherGrey, greyToPng, rawToGrey, rawToPng, resizeGrey, svgListToPng } from './pictures'
import { writePointFiles } from './point-files'
import { slicePicture } from './slice-picture'
import { stitchPictures } from './stitch-pictures'
import { drawCylinder, fitCylinder } from './surface/cylinders'
import { surfaceGrid } from './surface/surfaces'

/** Tasks of the kit's processes. All paths are absolute. */
export const tasks = {
  calibrateCamera,
  checkTabs,
  closeDrawing,
  convertPicture,
  correctBedPhoto,
  dilateDrawing,
  ditherGrey,
  drawCylinder,
  estimateTime,
  findPieces,
  fitCylinder,
  generateGcode,
  greyToPng,
  measureSpot,
  rawToGrey,
  rawToPng,
  resizeGrey,
  slicePicture,
  stitchPictures,
  surfaceGrid,
  svgListToPng,
  writePointFiles,
  writePrintData,
}

/**
 * Taken from the object itself, so `KitThreads.run` checks the name, arguments and result of a
 * newly added task without further declarations.
 */
export type KitTasks = typeof tasks

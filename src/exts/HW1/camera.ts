import type { BedCamera, Measurement } from '@lathmere/framework'
import { ready } from '../flatbed/checks'
import type { Flatbed } from '../flatbed/info'
import { surfaceHeight } from './focus'

/** The place of the camera's grid under the lens. */
const UNDER = { column: 25.5, row: 15.5 }
/** The grid is measured at this height; millimetres. */
const PLATE_HEIGHT = 3

export const CAMERA: BedCamera<Flatbed> = {
  checks: ready,
  take: ({ driver }, request) => driver!.photo(request),
  height: (page) => surfaceHeight(page) ?? PLATE_HEIGHT,
  straighten: ({ kit }, photo, grid, height) => kit.correct_hw1(photo, grid, height, UNDER.column, UNDER.row),
}

/** Millimetres that fit under the lid's beam. */
export const THICKEST_MATERIAL = 22

export const MEASUREMENT: Measurement<Flatbed> = {
  checks: ready,
  range: [0, THICKEST_MATERIAL],
  measure: ({ driver }, place) => driver!.measure(place),
}

/*
 * Takes photos of the bed through the driver and straightens them for the surface height that
 * belongs to the page.
 */
import type { BedCamera } from '@lathmere/framework'
import { ready } from '../flatbed/checks'
import { distancesOf } from './distances'
import type { Nl1 } from './info'

export const CAMERA: BedCamera<Nl1> = {
  checks: ready,
  take: ({ driver }, request) => driver!.photo(request),
  height: (page) => distancesOf(page).surface,
  straighten: ({ kit }, photo, grid, height) => kit.correct_NL1(photo, grid, height),
}

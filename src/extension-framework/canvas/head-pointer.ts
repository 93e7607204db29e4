import type { SignMark } from '@/common/canvas-marks'
import { isPad } from '@/kit'
import type { Page } from '../job/job'

const SIGNS = {
  cross: { path: 'M11 0H13V11H24V13H13V24H11V13H0V11H11Z', color: 0xfe0002, size: 20 },
  spot: { path: 'M12 0A12 12 0 1 0 12 24A12 12 0 1 0 12 0Z', color: 0x00befe, size: 10 },
} as const

/** The user can switch it off. */
export const showsHead = ({ customData }: Page): boolean => customData?.showsHead ?? true

/** Where the light by which jobs are placed falls on the material. Pads tell the place in the page's form. */
export const headPointer = ({ x, y }: { x: number; y: number }, light: keyof typeof SIGNS): SignMark => ({
  kind: 'sign',
  x,
  y,
  isGuide: true,
  tellsPlace: light === 'cross' && !isPad(),
  ...SIGNS[light],
})

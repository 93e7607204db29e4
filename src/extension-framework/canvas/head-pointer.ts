import type { SignMark } from '@/common/canvas-marks'

const SIGNS = {
  cross: { path: 'M11 0H13V11H24V13H13V24H11V13H0V11H11Z', color: 0xfe0002, size: 20 },
  spot: { path: 'M12 0A12 12 0 1 0 12 24A12 12 0 1 0 12 0Z', color: 0x00befe, size: 10 },
} as const

/** Where the light by which jobs are placed falls on the material. */
export const headPointer = ({ x, y }: { x: number; y: number }, light: keyof typeof SIGNS): SignMark => ({
  ...{ kind: 'sign', x, y },
  ...SIGNS[light],
})

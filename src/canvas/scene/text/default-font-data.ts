import type { FontData } from './types'

/** The letters of the sample text: what texts are measured with until the fonts are there. */
export const DEFAULT_FONT_DATA: FontData = {
  fontInfo: {
    unitsPerEm: 2000,
    lineHeight: 30.48,
    ascent: 25.0698,
    descent: -5.4102,
    capHeight: 18.1991,
    xHeight: 12.8651,
    lineGap: 0,
  },
  glyphData: {
    H: {
      dPath:
        'M2.21 0L2.21 -18.2L4.67 -18.2L4.67 -10.4L14.51 -10.4L14.51 -18.2L16.97 -18.2L16.97 0L14.51 0L14.51 -8.35L4.67 -8.35L4.67 0Z',
      advanceWidth: 19.2024,
      advanceHeight: 25.4,
      leftBearing: 2.2098,
      topBearing: 2.2479,
      bbox: { minX: 2.2098, minY: 0, maxX: 16.9672, maxY: 18.1991 },
    },
    E: {
      dPath:
        'M2.21 0L2.21 -18.2L13.42 -18.2L13.42 -16.17L4.67 -16.17L4.67 -10.2L11.68 -10.2L11.68 -8.24L4.67 -8.24L4.67 -2.02L13.42 -2.02L13.42 0Z',
      advanceWidth: 14.7574,
      advanceHeight: 25.4,
      leftBearing: 2.2098,
      topBearing: 2.2479,
      bbox: { minX: 2.2098, minY: 0, maxX: 13.4239, maxY: 18.1991 },
    },
    L: {
      dPath: 'M2.21 0L2.21 -18.2L4.67 -18.2L4.67 -2.07L12.55 -2.07L12.55 0Z',
      advanceWidth: 13.0556,
      advanceHeight: 25.4,
      leftBearing: 2.2098,
      topBearing: 2.2479,
      bbox: { minX: 2.2098, minY: 0, maxX: 12.5476, maxY: 18.1991 },
    },
    O: {
      dPath:
        'M19.11 -9.11Q19.11 -5.26 16.49 -2.53Q13.86 0.19 10.14 0.19Q6.42 0.19 3.8 -2.53Q1.17 -5.26 1.17 -9.11Q1.17 -12.96 3.8 -15.68Q6.42 -18.4 10.14 -18.4Q13.86 -18.4 16.49 -15.68Q19.11 -12.96 19.11 -9.11Z' +
        'M16.61 -9.11Q16.61 -12.07 14.72 -14.16Q12.82 -16.25 10.14 -16.25Q7.46 -16.25 5.56 -14.16Q3.67 -12.07 3.67 -9.11Q3.67 -6.15 5.56 -4.05Q7.46 -1.96 10.14 -1.96Q12.82 -1.96 14.72 -4.05Q16.61 -6.15 16.61 -9.11Z',
      advanceWidth: 20.2692,
      advanceHeight: 25.4,
      leftBearing: 1.1684,
      topBearing: 2.0447,
      bbox: { minX: 1.1684, minY: -0.1905, maxX: 19.1135, maxY: 18.4023 },
    },
  },
}

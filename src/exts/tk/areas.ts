import { DIRECTION, PROCESSING_MODE as MODE } from '@lathmere/common'
import type { Area } from '@lathmere/framework'

export interface TkAreas {
  /** All of the bed. */
  base: Area
  /** The areas of each mode with each head. */
  data: (Area & { key: string })[]
}

/** The way of positioning and the head's power end the key of a work area: cross, light spot, red dot. */
const TK1_HEADS = '00,05,010 020 10,15,110 120 20 22'
const HEADS = '00,05,010 020 040 10,15,110 120 140 20 22'

const PLANE = 'LASER_PLANE LASER_CYLINDER'
const KIT = 'SUPER_LASER_PLANE'
const FEEDER = 'LASER_CONVEYOR_FEEDER'

const OF_MODES: Readonly<Record<string, Partial<Area>>> = {
  [MODE.LASER_CYLINDER]: { endlessSides: [DIRECTION.BOTTOM] },
}

/** Sizes in millimetres, one for each group of heads; "w" fits the view to the width. */
function areaTable(base: string, heads: string, rows: Record<string, string>): TkAreas {
  const groups = heads.split(' ').map((group) => group.split(','))
  const data = Object.entries(rows).flatMap(([modes, sizes]) =>
    sizes
      .split(' ')
      .flatMap((size, i) =>
        modes
          .split(' ')
          .flatMap((mode) => groups[i].map((head) => ({ key: mode + head, ...areaOf(size), ...OF_MODES[mode] }))),
      ),
  )
  return { base: { ...areaOf(base), angle: 0 }, data }
}

function areaOf(size: string): Area {
  const [, width, height, fits] = /^([\d.]+)x([\d.]+)(w?)$/.exec(size)!
  return { width: Number(width), height: Number(height), ...(fits && { scaleMode: 'width' }) }
}

export const TK1_AREAS = areaTable('424x400', TK1_HEADS, {
  [PLANE]: '426x403 426x393 432x403 432x393 432x393 432x393',
  [KIT]: '426x930w 426x930w 432x930w 432x930 432x930w 432x930w',
  [FEEDER]: '424x3050 424x3050 430x3050 430x3050 430x3050 430x3050',
})

export const TK2_AREAS = areaTable('424x400', HEADS, {
  [`${PLANE} SCREEN_PRINT`]: '424x400 424x390 430x348 430x400 430x390 430x369 430x390 430x390',
  [KIT]: '424x930w 424x930w 430x888w 430x930w 430x930w 430x909w 430x930w 430x930w',
  [FEEDER]: '424x3050 424x3050 430x3050 430x3050 430x3050 430x3050 430x3050 430x3050',
})

export const TK3_AREAS = areaTable('410.2x387.5', HEADS, {
  [PLANE]: '410.2x387.5 410.2x378.5 427x342.5 427x387.5 427x378.5 427x363.5 427x378.5 427x378.5',
  SCREEN_PRINT: '410.2x387.5 410.2x378.5 427x342.5 427x387.5 427x378.5 427x363.5 427x387.5 427x378.5',
  [KIT]: '410.2x920.5w 410.2x910.5w 427x875.5w 427x920.5w 427x910.5w 427x896.5w 427x910.5w 427x910.5w',
  [FEEDER]: '424x3050 424x3050 430x3050 430x3050 430x3050 430x3050 430x3050 430x3050',
})

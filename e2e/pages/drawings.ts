/*
 * Loads an SVG source as a tree of displays and reduces it to plain values: outlines, their boxes,
 * or what the loader left out. importBoxes builds on importLines, so its boxes come from
 * coordinates already rounded to one decimal.
 */
import type { Display } from '@/canvas/scene/display/display'
import { loadSVGAsDisplays } from '@/canvas/scene/svg/import/load'
import { getPathStringBounds, PathData } from '@/geometry'

/** The outlines that a drawing becomes, on the work area. */
export async function importLines(source: string): Promise<string[]> {
  const { result } = await loadSVGAsDisplays({ source })
  const linesOf = (display: Display): string[] => {
    const path = display.toPathData().transform(display.getGlobalTransform(), { fractionPrecision: 1 })
    // A display that isn't worth keeping, or has no outline, adds no line of its own, yet its
    // children are still visited.
    const own = display.isWorthKeeping() && path.commands.length ? [path.toString()] : []
    return [...own, ...display.displays.flatMap(linesOf)]
  }
  return result ? linesOf(result) : []
}

export async function importLeftOut(source: string): Promise<string[] | undefined> {
  const { leftOut } = await loadSVGAsDisplays({ source })
  return leftOut
}

/** Each outline's corner and size. */
export async function importBoxes(source: string): Promise<number[][]> {
  const boxOf = (d: string) => {
    const { x, y, width, height } = getPathStringBounds(new PathData().addString(d), { isTight: true })
    return [x, y, width, height].map((value) => Math.round(value * 10) / 10)
  }
  return (await importLines(source)).map(boxOf)
}

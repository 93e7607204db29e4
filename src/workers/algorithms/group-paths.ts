import { PathData } from '@/geometry/path/path-data'
import { nestContours } from './nesting'
import { documentPath } from './trace-document'

/**
 * Joins traced outlines into compound paths: an outline, and the holes that lie directly in it, become one path text.
 * What an outline holds deeper inside is a shape of its own.
 */
export function groupOddEven(documents: string[]): string[] {
  const paths = documents.map(documentPath)
  const contours = paths.map((d) => new PathData().addString(d).getPoints({ tolerance: 0.25 }))
  const nesting = nestContours(contours, () => true)
  const holes = new Map<number, number[]>()
  nesting.forEach(({ around, parent }, i) => {
    if (around.length % 2) holes.set(parent, [...(holes.get(parent) ?? []), i])
  })
  return nesting.flatMap(({ around }, i) =>
    around.length % 2 ? [] : [[i, ...(holes.get(i) ?? [])].map((member) => ` ${paths[member]}`).join('')],
  )
}

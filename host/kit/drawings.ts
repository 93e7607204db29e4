import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { closePaths } from '@/workers/algorithms/close-paths'
import { dilatePath } from '@/workers/algorithms/offset-polygons'
import { replaceFile } from '../files/replace-file'
import { readContours } from './contours'
import { JobError } from './manifest'
import { tabGaps } from './tabs'
import { lengthOf } from './vector-motion'

/** Closes the nearly closed contours of a drawing; the result lies beside it. */
export async function closeDrawing(source: string, tolerance: number): Promise<string> {
  const result = `${source}.closed.svg`
  await replaceFile(result, closePaths(readFileSync(source, 'utf8'), tolerance))
  return result
}

/** Grows each outline of a drawing, or shrinks it below 0. Source and target may be one file. */
export async function dilateDrawing(source: string, distance: number, target: string): Promise<void> {
  if (!Number.isFinite(distance)) throw new JobError('the distance is no number')
  const drawing = readFileSync(source, 'utf8').replace(
    /(<path\b[^>]*?\sd=")([^"]*)"/g,
    (_, before: string, d: string) => {
      const grown = dilatePath(d, distance)
      if (d && !grown) throw new JobError('nothing is left of an outline')
      return `${before}${grown}"`
    },
  )
  await replaceFile(target, drawing)
}

interface TabEntry {
  id: string
  tabType: string
  tabNumber?: number
  tabDist?: number
  tabSize: number
}

/** Whether the bridges that are to hold the pieces find room on their outlines. */
export function checkTabs(folder: string, name: string): boolean {
  const entries = JSON.parse(readFileSync(join(folder, name), 'utf8')) as TabEntry[]
  return entries.every(({ id, tabType: tab_type, tabNumber: tab_num, tabDist: tab_dist, tabSize: tab_size }) => {
    if (/[\\/]/.test(id)) throw new Error(`bad element name ${id}`)
    const contours = readContours(readFileSync(join(folder, `${id}.svg`), 'utf8'))
    return contours.every(({ points }) => tabGaps(lengthOf(points), { tab_type, tab_num, tab_dist, tab_size }))
  })
}

import type { LaserElement } from './manifest'

/** Stretches of a line that stay attached, as [from, to] distances along it. */
export type Gap = [from: number, to: number]

/** Places of the bridges on a contour; null when they do not fit on it. */
export function tabGaps(
  length: number,
  {
    tab_type,
    tab_num = 0,
    tab_dist = 0,
    tab_size = 0,
  }: Pick<LaserElement, 'tab_type' | 'tab_num' | 'tab_dist' | 'tab_size'>,
): Gap[] | null {
  let count = 0
  if (tab_type === 'TabNum') count = Math.round(tab_num)
  else if (tab_type === 'TabDist' && tab_dist > 0) count = Math.floor(length / tab_dist)
  if (count < 1 || !(tab_size > 0)) return []
  if (count * tab_size >= length) return null
  const step = tab_type === 'TabDist' ? tab_dist : length / count
  return Array.from({ length: count }, (_, i): Gap => {
    const middle = (i + 0.5) * step
    return [Math.max(middle - tab_size / 2, 0), Math.min(middle + tab_size / 2, length)]
  })
}

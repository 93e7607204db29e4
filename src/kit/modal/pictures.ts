/**
 * Turns SVG fragments into data URLs that can serve as image sources. The helper adds the canvas
 * and line style that the pictures share, and encodes the whole, since a bare "#" of a colour
 * would cut the URL short.
 */
const picture = (drawing: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 200" fill="none" stroke-linecap="round" stroke-linejoin="round">${drawing}</svg>`)}`

/**
 * Comes first in both pictures, so that the coloured sign is painted over it.
 */
const machine = `<path d="M50 164h220M74 164V92a10 10 0 0 1 10-10h152a10 10 0 0 1 10 10v72" stroke="#8a8c97" stroke-width="6"/>`

/** The picture of alarms without one of their own. */
export const ALARM_PICTURE = picture(
  `${machine}<path d="M160 34l44 76h-88z" fill="#f25050" stroke="#f25050" stroke-width="10"/><path d="M160 60v24M160 98v1" stroke="#fff" stroke-width="8"/>`,
)
export const FLAME_PICTURE = picture(
  `${machine}<path d="M160 24c4 26 38 42 38 80a38 38 0 0 1-76 0c0-16 8-27 16-34 2 11 7 17 13 19-4-25 1-47 9-65z" fill="#ff7c23"/><path d="M160 88c3 10 15 16 15 30a15 15 0 0 1-30 0c0-12 10-18 15-30z" fill="#ffd27a"/>`,
)

import { drawSwatch } from './swatch'

interface Burnt {
  power: number
  speed: number
}

const COUNT = 7
const PLACE = { xOffset: 28, yOffset: 18, elementWidth: 16, elementHeight: 16, rowSpacing: 4, colSpacing: 4 }
const PITCH = PLACE.elementWidth + PLACE.rowSpacing

/** A field of samples around what is recommended: power from left to right, speed from the bottom to the top. */
export function sampleField({ power, speed }: Burnt) {
  const above = power * 1.4 <= 100 ? 2 : 0
  const powerStep = Math.max(Math.floor(power / (COUNT - above)), 1)
  const speedStep = Math.max(Math.floor(speed / 8), 1)
  // Weak and slow ones have no room for as many samples below them.
  const minPower = Math.max(power - (COUNT - 1 - above) * powerStep, 1)
  const minSpeed = Math.max(speed - 2 * speedStep, 1)
  return {
    minPower,
    maxPower: minPower + (COUNT - 1) * powerStep,
    minSpeed,
    maxSpeed: minSpeed + (COUNT - 1) * speedStep,
    row: COUNT,
    col: COUNT,
    ...PLACE,
  }
}

/** The piece of material on which the samples were burnt. */
export function drawSamples(recommended: Burnt, colour: string, texture: string): string {
  const { minPower, maxPower, minSpeed, maxSpeed } = sampleField(recommended)
  const steps = [...Array(COUNT).keys()]
  const powerAt = (column: number) => minPower + (column * (maxPower - minPower)) / (COUNT - 1)
  const speedAt = (row: number) => maxSpeed - (row * (maxSpeed - minSpeed)) / (COUNT - 1)
  const left = (column: number) => PLACE.xOffset + column * PITCH
  const top = (row: number) => PLACE.yOffset + row * PITCH
  const energy = ({ power, speed }: Burnt) => power / speed
  const burn = (column: number, row: number) => {
    const share = energy({ power: powerAt(column), speed: speedAt(row) }) / energy(recommended)
    const opacity = Math.min(0.7 * share, 0.96).toFixed(2)
    return `<rect x="${left(column)}" y="${top(row)}" width="16" height="16" opacity="${opacity}"/>`
  }
  const middle = PLACE.elementWidth / 2
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 180 180" width="644" height="644">
  <g transform="scale(.5625)">${drawSwatch(colour, texture)}</g>
  <g fill="#1c110a">${steps.map((row) => steps.map((column) => burn(column, row)).join('')).join('')}</g>
  <g fill="#1c110a" font-family="sans-serif" font-size="5.5" text-anchor="middle">
    ${steps.map((i) => `<text x="${left(i) + middle}" y="162">${powerAt(i)}</text>`).join('')}
    ${steps.map((i) => `<text x="20" y="${top(i) + middle + 2}">${speedAt(i)}</text>`).join('')}
  </g>
</svg>`
}

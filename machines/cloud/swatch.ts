/** Grain of each texture: frequency of the noise across and along (1/px), and its contrast. */
const GRAINS: Record<string, [across: number, along: number, contrast: number]> = {
  wood: [0.01, 0.2, 0.28],
  paper: [0.5, 0.5, 0.12],
  leather: [0.14, 0.14, 0.3],
  cork: [0.09, 0.09, 0.42],
  gloss: [0.004, 0.012, 0.3],
  stone: [0.03, 0.05, 0.42],
  metal: [0.9, 0.008, 0.24],
}

/** A piece of the material, seen from above. */
export function drawSwatch(colour: string, texture: string): string {
  const [across, along, contrast] = GRAINS[texture]
  return `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="320">
  <filter id="grain" x="0" y="0" width="100%" height="100%">
    <feTurbulence type="fractalNoise" baseFrequency="${across} ${along}" numOctaves="4" seed="7"/>
    <feColorMatrix values="0 0 0 0 .04  0 0 0 0 .03  0 0 0 0 .02  ${3 * contrast} 0 0 0 ${-1.1 * contrast}"/>
  </filter>
  <linearGradient id="light" x1="0" y1="0" x2="1" y2="1">
    <stop stop-color="#fff" stop-opacity=".18"/><stop offset="1" stop-opacity=".12"/>
  </linearGradient>
  <rect width="320" height="320" fill="${colour}"/>
  <rect width="320" height="320" filter="url(#grain)"/>
  <rect width="320" height="320" fill="url(#light)"/>
</svg>`
}

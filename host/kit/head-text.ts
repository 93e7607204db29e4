/** Value that the texts before a block leave behind for a letter: that on the last line of G0 that has it. */
export function lastTravelValue(text: string, letter: string): number | undefined {
  return lastValue(text, 'G0*0', letter)
}

/** Last place to which a text has sent an axis, fast or not. */
export const lastPlace = (text: string, axis: string): number | undefined => lastValue(text, 'G0*[01]', axis)

function lastValue(text: string, command: string, letter: string): number | undefined {
  const lines = text.matchAll(new RegExp(`^\\s*${command}(?![\\d.])[^#\\n]*?${letter}(-?[\\d.]+)`, 'gm'))
  const [, value] = [...lines].at(-1) ?? []
  return value === undefined ? undefined : Number(value)
}

/** Seconds for a stretch that is entered and left at given speeds. */
export function travelTime(length: number, speed: number, entry: number, exit: number, acceleration: number) {
  const reachable = Math.sqrt((2 * acceleration * length + entry ** 2 + exit ** 2) / 2)
  const top = Math.min(speed, reachable)
  if (top < Math.max(entry, exit)) return (2 * length) / (entry + exit)
  const ramps = (2 * top ** 2 - entry ** 2 - exit ** 2) / (2 * acceleration)
  return (2 * top - entry - exit) / acceleration + (length - ramps) / top
}

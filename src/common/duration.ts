/** 3725.4 seconds are "01:02:05"; a time that is not known, given as -1, is an empty text. */
export function formatDuration(seconds: number): string {
  if (!(seconds >= 0)) return ''
  const whole = Math.round(seconds)
  return [whole / 3600, (whole / 60) % 60, whole % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':')
}

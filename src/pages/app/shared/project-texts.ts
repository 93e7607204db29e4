import { translate } from '@/kit'

const MEGABYTE = 1024 * 1024

/** The size of a file, with one decimal at most. */
export function formatFileSize(bytes = 0): string {
  const [size, unit] = bytes > MEGABYTE ? [bytes / MEGABYTE, 'M'] : [bytes / 1024, 'KB']
  return `${Number(size.toFixed(1))}${unit}`
}

/** Local time as "yyyy-MM-dd HH:mm:ss". */
export function formatFileTime(time = 0): string {
  const date = new Date(time)
  const local = new Date(time - date.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, 19).replace('T', ' ')
}

/** How long ago something was, in the largest unit that fits. */
export function formatAge(time = 0, now = Date.now()): string {
  const seconds = Math.max(Math.floor((now - time) / 1000), 0)
  const minutes = Math.floor(seconds / 60)
  const hours = Math.round(minutes / 60)
  if (minutes < 1) return seconds + translate('ipad.home.my_project.seconds_ago')
  if (minutes < 60) return minutes + translate('ipad.home.my_project.minutes_ago')
  if (hours < 24) return hours + translate('ipad.home.my_project.hours_ago')
  return Math.round(hours / 24) + translate('ipad.home.my_project.days_ago')
}

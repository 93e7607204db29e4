const two = (value: number) => String(value).padStart(2, '0')

/** "2026_12_23_03_07_04" by the local clock. */
export const formatTime = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()]
    .map(two)
    .join('_')

/** "2026-12-23 03:07:04", also by the local clock. */
export const clockText = (date: Date, between = '-'): string => {
  const [year, month, day, ...time] = formatTime(date).split('_')
  return `${[year, month, day].join(between)} ${time.join(':')}`
}

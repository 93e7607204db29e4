const two = (value: number) => String(value).padStart(2, '0')

/** "2026_12_23_03_07_04" by the local clock. */
export const formatTime = (date: Date): string =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate(), date.getHours(), date.getMinutes(), date.getSeconds()]
    .map(two)
    .join('_')

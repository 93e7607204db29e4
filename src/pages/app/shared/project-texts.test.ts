import { expect, test } from 'vitest'
import { formatAge, formatFileSize, formatFileTime } from './project-texts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

test('sizes, times and ages as cards show them', () => {
  expect([0, 100, 1_048_576, 1_048_577, 1_572_864].map(formatFileSize)).toEqual([
    '0KB',
    '0.1KB',
    '1024KB',
    '1M',
    '1.5M',
  ])
  expect(formatFileTime(new Date(2026, 0, 5, 7, 8, 9).getTime())).toBe('2026-01-05 07:08:09')
  const ages = [59_999, 59 * MINUTE, 90 * MINUTE, 23 * HOUR + 20 * MINUTE, 23 * HOUR + 40 * MINUTE, 60 * HOUR, -5]
  expect(ages.map((age) => formatAge(0, age))).toEqual([
    '59ipad.home.my_project.seconds_ago',
    '59ipad.home.my_project.minutes_ago',
    '2ipad.home.my_project.hours_ago',
    '23ipad.home.my_project.hours_ago',
    '1ipad.home.my_project.days_ago',
    '3ipad.home.my_project.days_ago',
    '0ipad.home.my_project.seconds_ago',
  ])
})

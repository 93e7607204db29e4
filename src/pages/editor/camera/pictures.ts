import { drawing } from '@/extension-framework'

/** A phone is held level above the bed, and sees all of it. */
export const photoFromAbove = drawing(
  320,
  200,
  `<path d="M92 118H228L264 178H56Z" fill="#c9ced9" stroke="#4a4e5b" stroke-width="9"/>
  <path d="M126 134H172L176 162H122Z" fill="#b98a5e"/>
  <path d="M133 52L60 174M187 52L260 174" stroke="#5ab0ff" stroke-width="2.5" stroke-dasharray="2 8"/>
  <path d="M133 52H187L260 174H60Z" fill="#5ab0ff" opacity=".14"/>
  <path d="M112 20H208L216 44H104Z" fill="#2b2e37" stroke="#8a90a0" stroke-width="5"/>
  <path d="M118 25H202L207 39H113Z" fill="#5ab0ff"/>
  <path d="M126 64H194" stroke="#2fbf5b" stroke-width="4"/><circle cx="160" cy="64" r="6" fill="#2fbf5b"/>`,
)

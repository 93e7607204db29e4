import { VALUE_COUNT } from './command-reader'

const COUNTS: Record<string, number> = { ...VALUE_COUNT, H: 1, V: 1, T: 2, S: 4 }

const POWERS = Array.from({ length: 23 }, (_, i) => 10 ** i)

/**
 * Reads SVG path text and hands over one command after the other, letters and numbers as written, and where its text
 * ends. The list of numbers is used again for the next command. Malformed text throws.
 */
export function parsePath(d: string, onCommand: (type: string, values: readonly number[], end: number) => void): void {
  const values: number[] = []
  const end = d.length
  let at = 0

  const fail = (): never => {
    throw new Error(`Invalid path data at ${at}: ${d.slice(at, at + 20)}`)
  }

  const skipBlanks = () => {
    while (at < end && isBlank(d.charCodeAt(at))) at++
  }

  const skipSeparator = () => {
    skipBlanks()
    if (d.charCodeAt(at) !== 44) return
    at++
    skipBlanks()
  }

  const readFlag = (): number => {
    const flag = d.charCodeAt(at) - 48
    if (flag !== 0 && flag !== 1) fail()
    at++
    return flag
  }

  const readNumber = (): number => {
    const start = at
    let code = d.charCodeAt(at)
    const isNegative = code === 45
    if (isNegative || code === 43) code = d.charCodeAt(++at)
    let digits = 0
    let decimals = 0
    let mantissa = 0
    for (; code >= 48 && code <= 57; code = d.charCodeAt(++at), digits++) mantissa = mantissa * 10 + code - 48
    if (code === 46) {
      code = d.charCodeAt(++at)
      for (; code >= 48 && code <= 57; code = d.charCodeAt(++at), decimals++) mantissa = mantissa * 10 + code - 48
    }
    digits += decimals
    if (digits === 0) {
      at = start
      fail()
    }
    // Up to 15 digits the quotient is exactly the nearest number, and far quicker than a text conversion.
    let isShort = digits <= 15
    if (code === 101 || code === 69) {
      const sign = d.charCodeAt(at + 1)
      const first = sign === 43 || sign === 45 ? at + 2 : at + 1
      let last = first
      while (isDigit(d.charCodeAt(last))) last++
      if (last > first) {
        at = last
        isShort = false
      }
    }
    if (!isShort) return Number(d.slice(start, at))
    const value = mantissa / POWERS[decimals]
    return isNegative ? -value : value
  }

  skipBlanks()
  while (at < end) {
    let type = d[at]
    const upper = type.toUpperCase()
    const count = COUNTS[upper]
    if (count === undefined) fail()
    at++
    if (count === 0) {
      values.length = 0
      onCommand(type, values, at)
      skipBlanks()
      continue
    }
    skipBlanks()
    do {
      for (let i = 0; i < count; i++) {
        values[i] = upper === 'A' && (i === 3 || i === 4) ? readFlag() : readNumber()
        skipSeparator()
      }
      values.length = count
      onCommand(type, values, at)
      // Further pairs after a move are lines.
      if (type === 'M') type = 'L'
      else if (type === 'm') type = 'l'
    } while (at < end && startsNumber(d.charCodeAt(at)))
  }
}

/** Path text up to its first slip: so much of it browsers draw. */
export function soundPathText(d: string): string {
  if (!/^\s*m/i.test(d)) return ''
  let sound = 0
  try {
    parsePath(d, (_type, _values, end) => {
      sound = end
    })
    return d
  } catch {
    return d.slice(0, sound)
  }
}

const isDigit = (code: number): boolean => code >= 48 && code <= 57

const startsNumber = (code: number): boolean => isDigit(code) || code === 43 || code === 45 || code === 46

const isBlank = (code: number): boolean => code === 32 || (code >= 9 && code <= 13) || code === 160

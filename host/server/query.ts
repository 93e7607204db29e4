/**
 * Reads a query of which some callers encode the values and some do not: "+" stays "+", and a value that is no valid
 * encoding is taken as it stands.
 */
export function readQuery(url: string): Record<string, string> {
  const start = url.indexOf('?')
  const values: Record<string, string> = {}
  if (start < 0) return values
  for (const pair of url.slice(start + 1).split('&')) {
    const at = pair.indexOf('=')
    if (pair) values[at < 0 ? pair : pair.slice(0, at)] = at < 0 ? '' : decodePart(pair.slice(at + 1))
  }
  return values
}

export function decodePart(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

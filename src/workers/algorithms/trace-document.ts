/** One document around a path text, drawn as a line. */
export const traceDocument = (d: string, width: number, height: number): string =>
  `<svg id="svg" version="1.1" width="${width}" height="${height}" xmlns="http://www.w3.org/2000/svg">` +
  `<path d="${d}" stroke="black" fill="none"/></svg>`

/** The path text of such a document. */
export const documentPath = (svg: string): string => /<path\b[^>]*?\sd="([^"]*)"/.exec(svg)?.[1] ?? ''

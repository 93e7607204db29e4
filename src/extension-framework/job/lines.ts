/** Joins the lines of a program; what isn't there leaves no empty line. */
export const joinLines = (...texts: (string | false | undefined)[]): string =>
  texts
    .filter((text) => typeof text === 'string')
    .map((text) => text + '\n')
    .join('')

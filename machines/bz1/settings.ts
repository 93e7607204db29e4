/** Letters with their numbers, as the machine writes them. */
type Fields = Record<string, number>

const fieldsIn = (text: string): Fields =>
  Object.fromEntries([...text.matchAll(/([A-Z])(-?\d*\.?\d+)/g)].map(([, letter, number]) => [letter, Number(number)]))

const textOf = (fields: Fields): string =>
  Object.entries(fields)
    .map(([letter, number]) => letter + number)
    .join(' ')

/** What the machine keeps for its user, by the command that asks for it and that changes it. */
export class Settings {
  private readonly kept: Record<string, Fields> = {
    M7: { N: 0, D: 30 },
    M13: { A: 50, B: 50 },
    M21: { S: 1 },
    M97: { S: 0 },
    M318: { N: 1 },
    M340: { S: 1, A: 0 },
    M1099: { T: 5 },
    M9009: { S: 3900 },
  }

  has(word: string) {
    return Object.hasOwn(this.kept, word)
  }

  get(word: string, letter: string): number {
    return this.kept[word][letter]
  }

  text(word: string): string {
    return textOf(this.kept[word])
  }

  /** A letter that the command lacks leaves all as it is. */
  change(word: string, argument: string) {
    const fields = fieldsIn(argument)
    const isKnown = Object.keys(fields).every((letter) => Object.hasOwn(this.kept[word], letter))
    if (isKnown) Object.assign(this.kept[word], fields)
  }
}

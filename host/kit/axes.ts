import { toCanvas, toMachine, type TransformRow } from '@/common/transform-row'

/** Turns canvas millimetres into whole micrometres on the machine's two axes. */
export class Axes {
  readonly letters: [string, string]
  private readonly rows: [TransformRow, TransformRow]

  constructor(transform?: TransformRow[]) {
    const row = (index: number, targetKey: string): TransformRow =>
      transform?.[index] ?? { originalKey: '', targetKey, factor: 1, offset: 0 }
    this.rows = [row(0, 'X'), row(1, 'Y')]
    this.letters = [this.rows[0].targetKey, this.rows[1].targetKey]
  }

  x(value: number): number {
    return Math.round(this.exactX(value)) || 0
  }

  y(value: number): number {
    return Math.round(this.exactY(value)) || 0
  }

  /** Canvas millimetres of a place on the machine. */
  toCanvas([x, y]: [number, number]): [number, number] {
    return [toCanvas(this.rows[0], x / 1000), toCanvas(this.rows[1], y / 1000)]
  }

  exactX(value: number): number {
    return toMachine(this.rows[0], value) * 1000
  }

  exactY(value: number): number {
    return toMachine(this.rows[1], value) * 1000
  }
}

import type { Controls } from '../panel/controls'
import { Ventilator } from './accessory'

const FILTERS = ['Pre-filter', 'Medium filter', 'Carbon filter', 'Carbon cloth', 'Fine filter']

/** The large purifier beside the machine, with its door and five filters. */
export class Purifier extends Ventilator {
  isDoorClosed = true
  /** Percent that is left of each. */
  readonly lives = [95, 80, 70, 60, 50]

  /** What it says of itself, in an answer and unasked. */
  private get state() {
    const lives = this.lives.map((life, index) => (index ? 'L' : 'H') + life)
    return [(this.isAutomatic ? 'C' : 'A') + this.gear, ...lives, `S${Number(!this.isDoorClosed)}`].join(' ')
  }

  override obey(word: string, argument: string) {
    if (word === 'M9033') return `${this.version} ${this.state} E:"${this.serialNumber}"`
    if (word === 'M9039') this.changeGear(argument)
    return super.obey(word, argument)
  }

  override controls(): Controls {
    const reportState = () => this.report(`M9039 ${this.state}`)
    const filters = FILTERS.map((label, index) => [
      `filter${index + 1}`,
      {
        label,
        unit: '%',
        get: () => this.lives[index],
        set: (life: number) => {
          this.lives[index] = Math.round(life)
          reportState()
        },
      },
    ])
    return {
      ...super.controls(),
      door: {
        label: 'Door closed',
        get: () => this.isDoorClosed,
        set: (isClosed) => {
          this.isDoorClosed = isClosed
          reportState()
        },
      },
      ...Object.fromEntries(filters),
    }
  }
}

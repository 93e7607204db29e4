import { numberAfter, Ventilator } from './accessory'

const OFF = 2
const MANUAL = 3
const AUTOMATIC = 4

/** Faults that the fan reports, by their codes. */
const FAULTS = { '0': 'Nothing', '1': 'Speed is wrong', '4': 'Cover is missing' }

/** The fan in the exhaust pipe. */
export class Fan extends Ventilator {
  hasBuzzer = true
  private fault = '0'

  override obey(word: string, argument: string) {
    if (word === 'M9082') {
      const control = this.isAutomatic ? AUTOMATIC : this.gear ? MANUAL : OFF
      return `${this.version} A${this.gear} C${control} Z${Number(this.hasBuzzer)} E:"${this.serialNumber}"`
    }
    if (word === 'M9079') this.hasBuzzer = numberAfter('S', argument) === 1
    else if (word === 'M9064') this.changeGear(argument)
    return super.obey(word, argument)
  }

  override controls() {
    return {
      ...super.controls(),
      gear: {
        label: 'Gear',
        options: { 0: 'Off', 1: '1', 2: '2', 3: '3', 4: '4' },
        get: () => String(this.gear),
        set: (gear: string) => {
          this.gear = Number(gear)
          this.report('M9064 S0')
        },
      },
      fault: {
        label: 'Trouble',
        options: FAULTS,
        get: () => this.fault,
        set: (fault: string) => {
          this.fault = fault
          this.report(`M9064 S${fault}`)
        },
      },
    }
  }
}

import { reactive } from 'vue'

/** What screens of the application tell the settings of a machine's extension. */
export const globalParams = reactive({
  /** The user gave up measuring by hand: the machine shall do it again. */
  reAutomaticMeasurement: false,
  setReAutomaticMeasurement(isWanted: boolean): void {
    globalParams.reAutomaticMeasurement = isWanted
  },
})

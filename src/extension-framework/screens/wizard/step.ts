/** Texts and picture of a step. Texts are message keys. */
export interface WizardStep {
  /** A word or two, for the bar above the steps. Many steps are only counted. */
  readonly name?: string
  readonly picture?: string
  /** One paragraph, or several. */
  readonly summary?: string | readonly string[]
  /** Instructions, one after the other. */
  readonly lines?: readonly string[]
  /** Warning below them. */
  readonly note?: string
}

/** What the user is told, and shown, at a step. Texts are message keys. */
export interface WizardStep {
  /** A word or two, for the bar above the steps. Many steps are only counted. */
  readonly name?: string
  readonly picture?: string
  /** One paragraph, or several. */
  readonly summary?: string | readonly string[]
  /** What he does, one thing after the other. */
  readonly lines?: readonly string[]
  /** What he has to look after. */
  readonly note?: string
}

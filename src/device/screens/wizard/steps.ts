/** From the choice of a model until the machine has joined the home network. */
export type Step = 'model' | 'home' | 'hotspot' | 'join' | 'send' | 'done'

/** Way out of a step: "joined" when the phone came into the machine's network by itself, "again" from a dead end. */
export type Move = 'next' | 'joined' | 'back' | 'again'

const WAYS: Record<Step, Partial<Record<Move, Step | 'left'>>> = {
  model: { next: 'home', back: 'left' },
  home: { next: 'hotspot', back: 'model' },
  hotspot: { next: 'join', joined: 'send', back: 'home' },
  join: { next: 'send', back: 'hotspot', again: 'hotspot' },
  send: { next: 'done', back: 'hotspot', again: 'home' },
  done: { next: 'left', back: 'left', again: 'home' },
}

/** A move that a step doesn't know comes from one that was left meanwhile. */
export const stepAfter = (step: Step, move: Move): Step | 'left' => WAYS[step][move] ?? step

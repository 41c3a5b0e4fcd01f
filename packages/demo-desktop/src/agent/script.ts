// What a script is: the words that call it and what the agent then does.
import type { Turn } from './turn.ts'

export interface Script {
  /** A message that holds one of these asks for it; of several, the longest found decides. */
  words: readonly string[]
  /** For the lists in the README and in the sample chat "What to try here". */
  shows: string
  run(turn: Turn): Promise<void>
}

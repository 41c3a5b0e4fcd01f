// What a script is: the words that call it and what the agent then does.
import type { AgentTurn } from './agentTurn.ts'

export interface AgentScript {
  /** A message that holds one of these asks for it; of several, the longest found decides. */
  triggers: readonly string[]
  /** For the lists in the README and in the sample chat "What to try here". */
  description: string
  run(turn: AgentTurn): Promise<void>
}

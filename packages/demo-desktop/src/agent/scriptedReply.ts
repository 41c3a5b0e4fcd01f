// A scripted reply ("script" for short) defines what the demo agent does, and which words in a message trigger it.
import type { AgentTurn } from './agentTurn.ts'

export interface ScriptedReply {
  /** The script runs if a message contains one of these phrases. If several scripts match, the longest phrase wins. */
  triggers: readonly string[]
  /** Matches messages that the app writes for this script. They run it, whatever phrases the user adds. */
  appMessagePattern?: RegExp
  /** Description of the script for the README and for the sample chat "What to try here". */
  description: string
  run(turn: AgentTurn): Promise<void>
}

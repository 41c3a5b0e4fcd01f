// Simulates a search in every app that the message mentions, before the agent does anything else.
import type { AgentTurn } from './agentTurn.ts'

export async function simulateSearchesInMentionedApps(turn: AgentTurn): Promise<void> {
  for (const { name, path } of turn.prompt.mentions ?? []) {
    const server = path.slice('connector://'.length)
    await turn.simulateToolCall({
      do: 'use',
      server,
      tool: 'search',
      input: { in: name },
      output: `3 entries in ${name}`,
    })
    await turn.streamMessage(`I searched **${name}** and found three entries.\n\n`)
  }
}

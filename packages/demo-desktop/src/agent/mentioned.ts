// Apps that a message mentions: the agent looks into each before it does anything else.
import type { Turn } from './turn.ts'

export async function lookIntoMentioned(turn: Turn): Promise<void> {
  for (const { name, path } of turn.prompt.mentions ?? []) {
    const server = path.slice('connector://'.length)
    await turn.work({
      do: 'use',
      server,
      tool: 'search',
      input: { in: name },
      output: `3 entries in ${name}`,
    })
    await turn.say(`I searched **${name}** and found three entries.\n\n`)
  }
}

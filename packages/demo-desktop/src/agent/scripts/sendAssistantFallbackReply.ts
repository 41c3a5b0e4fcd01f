// The reply to messages that match no script, for Tarnbots and hub coordinators. These agents talk like personal
// assistants, not like coding agents.
import type { AgentTurn } from '../agentTurn.ts'

const MAX_QUOTE_LENGTH = 80

/** Returns the beginning of a message's first line. An emoji counts as one character, so that none is cut in half. */
export function quotableStart(text: string): string {
  return [...text.trim().split('\n')[0]!].slice(0, MAX_QUOTE_LENGTH).join('')
}

export async function sendAssistantFallbackReply(turn: AgentTurn): Promise<void> {
  const { text, attachments } = turn.prompt
  const subject = quotableStart(text)
  const files = attachments.map(({ name }) => `\`${name}\``).join(', ')
  const filesNote = files ? `I have ${files} in front of me. ` : ''
  await turn.streamMessage(
    `${filesNote}${subject && `“${subject}”: I’ve made a note of it. `}This is a demo, so I follow a script. Tell me to **ask you a question**, **write everything** or **delegate** some of the work.`,
  )
}

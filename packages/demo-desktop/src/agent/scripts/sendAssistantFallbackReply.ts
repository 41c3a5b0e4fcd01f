// The reply to messages that match no script, for Tarnbots and hub coordinators. These agents talk like personal
// assistants, not like coding agents.
import type { AgentTurn } from '../agentTurn.ts'

export async function sendAssistantFallbackReply(turn: AgentTurn): Promise<void> {
  const { text, attachments } = turn.prompt
  const subject = text.trim().split('\n')[0]!.slice(0, 80)
  const files = attachments.map(({ name }) => `\`${name}\``).join(', ')
  const filesNote = files ? `I have ${files} in front of me. ` : ''
  await turn.streamMessage(
    `${filesNote}${subject && `“${subject}”: I’ve made a note of it. `}This is a demo, so I follow a script. Tell me to **ask you a question**, **write everything** or **delegate** some of the work.`,
  )
}

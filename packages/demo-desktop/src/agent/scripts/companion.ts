// How a Tarnbot answers what no script is asked for: as somebody who keeps a job, not as an agent of a project.
import type { Turn } from '../turn.ts'

export async function companionReply(turn: Turn): Promise<void> {
  const { text, attachments } = turn.prompt
  const subject = text.trim().split('\n')[0]!.slice(0, 80)
  const files = attachments.map(({ name }) => `\`${name}\``).join(', ')
  const taken = files ? `${files} is in my library now. ` : ''
  await turn.say(
    `${taken}${subject && `“${subject}”: I made a note of it. `}I'm ${turn.thread.title}, a Tarnbot of a demo desktop. Ask me to **ask you a question** or to **write everything**, or put me in a room with others.`,
  )
}

// What Tarnbots say in a room. Whoever is asked for something that a script shows does that; otherwise they take up
// what was said, and hand it on to each other.
import type { AgentScript } from '../agent/agentScript.ts'
import { findAgentScript } from '../agent/agentScripts.ts'

export interface RoomReplyRequest {
  text: string
  /** The Tarnbot that said it; null for the user. */
  sender: string | null
  /** Who could be asked next. */
  otherMembers: readonly string[]
  /** How many answers there were since the user spoke. */
  repliesSinceUser: number
  /** The user asked everyone at once, so that nobody needs to be brought in. */
  isForEveryone: boolean
}

const DISCUSSION_PATTERN = /discuss|debate|each other|talk it over|讨论|商量/i

const opinions = [
  'I would begin with what we know for certain, and leave the rest for tomorrow.',
  'That matches my notes. One question is still open: who looks after it at night?',
  'I see it a little differently: the simple way has worked for a hundred years.',
  'Agreed, with one change: let us write it down first.',
  'Then we just need you to say when to start.',
]

export function createRoomReplyScript(request: RoomReplyRequest): AgentScript {
  const script = findAgentScript(request.text)
  // A Tarnbot that quotes the user must not set off the same script again.
  if (request.sender === null && script.triggers.length > 0 && !DISCUSSION_PATTERN.test(request.text))
    return script
  return { triggers: [], description: '', run: turn => reply(request, turn) }
}

async function reply(prompt: RoomReplyRequest, turn: Parameters<AgentScript['run']>[0]): Promise<void> {
  const { text, sender, otherMembers, repliesSinceUser, isForEveryone } = prompt
  await turn.wait(600)
  const subject = text.replace(/@\S+/g, '').trim().split('\n')[0]!.slice(0, 70)
  const files = turn.prompt.attachments.map(({ name }) => `\`${name}\``)
  const opening = files.length > 0 ? `I have ${files.join(', ')} in front of me. ` : ''
  const opinion = opinions[repliesSinceUser % opinions.length]!
  const continuesDiscussion = DISCUSSION_PATTERN.test(text) || (repliesSinceUser === 0 && !isForEveryone)
  // Whoever spoke just now is asked back only when nobody else is there.
  const next = otherMembers.find(name => name !== sender) ?? otherMembers[0]
  const question =
    continuesDiscussion && next
      ? ` @${next}, ${repliesSinceUser === 0 ? 'what do you think?' : 'shall we discuss that?'}`
      : ''
  const quote = sender === null && subject ? `“${subject}”: ` : ''
  await turn.streamMessage(`${opening}${quote}${opinion}${question}`, 2)
}

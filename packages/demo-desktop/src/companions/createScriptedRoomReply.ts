// What Tarnbots reply in a room, which is a group chat. They run the script that matches the user's message, or else
// comment on the message and ask each other.

import { findScriptedReply } from '../agent/scriptedReplies.ts'
import type { ScriptedReply } from '../agent/scriptedReply.ts'
import { quotableStart } from '../agent/scripts/sendAssistantFallbackReply.ts'

export interface ScriptedRoomReplyInput {
  text: string
  /** Name of the Tarnbot that wrote the message; null for the user. */
  sender: string | null
  /** Names of all members, which are left out of quotes when they are mentioned. */
  memberNames: readonly string[]
  /** Names of the members that could reply next. */
  otherMembers: readonly string[]
  /** Number of replies since the user's last message. */
  repliesSinceUser: number
  /** Whether all members reply to the user's message. If so, they don't ask each other to join in. */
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

export function createScriptedRoomReply(input: ScriptedRoomReplyInput): ScriptedReply {
  const script = findScriptedReply(input.text)
  // Only the user's messages run scripts. Tarnbots quote the user, which would trigger the same script again.
  if (input.sender === null && script.triggers.length > 0 && !DISCUSSION_PATTERN.test(input.text))
    return script
  return { triggers: [], description: '', run: turn => reply(input, turn) }
}

async function reply(
  input: ScriptedRoomReplyInput,
  turn: Parameters<ScriptedReply['run']>[0],
): Promise<void> {
  const { text, sender, memberNames, otherMembers, repliesSinceUser, isForEveryone } = input
  await turn.wait(600)
  // Longer names first: "@Ann Lee" doesn't mention Ann.
  const names = memberNames.toSorted((one, other) => other.length - one.length).map(RegExp.escape)
  const subject = quotableStart(text.replace(new RegExp(`@(?:${names.join('|')})[,，:：]?`, 'gi'), ''))
  const files = turn.prompt.attachments.map(({ name }) => `\`${name}\``)
  const opening = files.length > 0 ? `I have ${files.join(', ')} in front of me. ` : ''
  const opinion = opinions[repliesSinceUser % opinions.length]!
  const continuesDiscussion = DISCUSSION_PATTERN.test(text) || (repliesSinceUser === 0 && !isForEveryone)
  // Ask the previous speaker only if there is no other member.
  const next = otherMembers.find(name => name !== sender) ?? otherMembers[0]
  const question =
    continuesDiscussion && next
      ? ` @${next}, ${repliesSinceUser === 0 ? 'what do you think?' : 'shall we discuss that?'}`
      : ''
  const quote = sender === null && subject ? `“${subject}”: ` : ''
  await turn.streamMessage(`${opening}${quote}${opinion}${question}`, 2)
}

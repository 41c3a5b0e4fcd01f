// A conversation read as a whole, and its older turns.
import { buildConversation } from '../conversation/buildConversation'
import { pageBefore } from '../conversation/paging'
import type { Conversation, Turn } from '../conversation/types'
import { personText } from '../conversation/userText'
import { MISSING } from '../link/failures'
import type { Thread } from '../live/records'
import type { Computer } from './computer'
import { unavailable } from './unavailable'

interface ConversationRead extends Conversation {
  id: string
  messages: PlainMessage[]
}

export interface PlainMessage {
  id: string
  role: 'user' | 'assistant'
  text: string
}

export async function readConversation(computer: Computer, threadId: string): Promise<ConversationRead> {
  const thread = await computer.live.thread(threadId)
  if (!thread) throw unavailable(MISSING)
  return {
    id: threadId,
    messages: plainMessages(thread),
    ...buildConversation(thread, computer.phone.clock.now()),
  }
}

export interface OlderTurns {
  turns: readonly Turn[]
  older: boolean
}

export async function olderTurns(
  computer: Computer,
  threadId: string,
  before: string,
  limit: number,
): Promise<OlderTurns> {
  const thread = computer.live.cached(threadId) ?? (await computer.live.thread(threadId))
  if (!thread) throw unavailable()
  return pageBefore(buildConversation(thread, computer.phone.clock.now()).turns, before, limit)
}

function plainMessages({ messages = [] }: Thread): PlainMessage[] {
  return messages.flatMap(({ id, role, text }) => {
    if (role === 'user') return { id, role, text: personText(text) }
    return role === 'assistant' ? { id, role, text } : []
  })
}

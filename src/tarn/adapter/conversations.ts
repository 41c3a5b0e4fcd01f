// Reads a complete conversation, or one page of its older turns.
import { buildConversation } from '../conversation/buildConversation'
import type { Conversation, Turn } from '../conversation/conversationTypes'
import { pageBefore } from '../conversation/paging'
import { personText } from '../conversation/userMessageDisplay'
import { NOT_FOUND_CODE } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import type { ComputerClient } from './computerClient'
import { computerNow } from './computerNow'
import { unavailableOnPhoneError } from './unavailableOnPhoneError'

interface ConversationWithMessages extends Conversation {
  id: string
  messages: TextOnlyMessage[]
}

export interface TextOnlyMessage {
  id: string
  role: 'user' | 'assistant'
  text: string
}

export async function readConversation(
  computer: ComputerClient,
  threadId: string,
): Promise<ConversationWithMessages> {
  const thread = await computer.live.thread(threadId)
  if (!thread) throw unavailableOnPhoneError(NOT_FOUND_CODE)
  return {
    id: threadId,
    messages: plainMessages(thread),
    ...buildConversation(thread, computerNow(computer.phone)),
  }
}

export interface OlderTurnsPage {
  turns: readonly Turn[]
  /** True if there are more turns before these. */
  older: boolean
}

export async function olderTurns(
  computer: ComputerClient,
  threadId: string,
  beforeTurnId: string,
  limit: number,
): Promise<OlderTurnsPage> {
  const thread = computer.live.cached(threadId) ?? (await computer.live.thread(threadId))
  if (!thread) throw unavailableOnPhoneError()
  return pageBefore(buildConversation(thread, computerNow(computer.phone)).turns, beforeTurnId, limit)
}

function plainMessages({ messages = [] }: Thread): TextOnlyMessage[] {
  return messages.flatMap(({ id, role, text }) => {
    if (role === 'user') return { id, role, text: personText(text) }
    return role === 'assistant' ? { id, role, text } : []
  })
}

// Reads a complete conversation, or one page of its older turns.
import { t } from '@/i18n'
import { buildConversation } from '../conversation/buildConversation'
import type { Conversation, Turn } from '../conversation/conversationTypes'
import { pageBefore } from '../conversation/paging'
import { personText } from '../conversation/userMessageDisplay'
import { NOT_FOUND_CODE, TarnRpcError } from '../link/requestErrors'
import type { Thread } from '../live/projectAndThreadRecords'
import type { ComputerClient } from './computerClient'
import { computerNow } from './computerNow'
import { MISSING_TEXT } from './conversationWatch'

interface ConversationWithMessages extends Conversation {
  id: string
  messages: TextOnlyMessage[]
}

/**
 * A message reduced to its text. Messages with other roles are left out.
 */
export interface TextOnlyMessage {
  id: string
  role: 'user' | 'assistant'
  text: string
}

/**
 * Returns all turns, without a window, together with the plain messages. Rejects with
 * `NOT_FOUND_CODE` if the computer has no such thread.
 */
export async function readConversation(
  computer: ComputerClient,
  threadId: string,
): Promise<ConversationWithMessages> {
  const thread = await computer.live.thread(threadId)
  if (!thread) throw missingConversationError()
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
  // Prefers the thread that is already in memory, so paging back waits for the computer only if
  // nothing is cached.
  const thread = computer.live.cached(threadId) ?? (await computer.live.thread(threadId))
  if (!thread) throw missingConversationError()
  // Builds the whole conversation first, because the page is cut from the finished turns, not from
  // the thread's messages.
  return pageBefore(buildConversation(thread, computerNow(computer.phone)).turns, beforeTurnId, limit)
}

/**
 * A function rather than a constant, so the text is in the language that is set when the error
 * occurs.
 */
const missingConversationError = () => new TarnRpcError(t(MISSING_TEXT), NOT_FOUND_CODE)

/**
 * User texts go through `personText`, while assistant texts stay unchanged. The empty array makes
 * `flatMap` drop other roles, and a thread without `messages` gives an empty list.
 */
function plainMessages({ messages = [] }: Thread): TextOnlyMessage[] {
  return messages.flatMap(({ id, role, text }) => {
    if (role === 'user') return { id, role, text: personText(text) }
    return role === 'assistant' ? { id, role, text } : []
  })
}

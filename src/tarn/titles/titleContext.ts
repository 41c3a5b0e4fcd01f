// Selects the part of a conversation from which a model creates a title. The app doesn't use this yet.
import { collapseWhitespace } from './threadTitle'

export const THREAD_TITLE_CONTEXT_MAX_MESSAGES = 12
export const THREAD_TITLE_CONTEXT_MAX_CHARS = 8000
/** Longer messages keep only their beginning and their end. */
const MAX_MESSAGE_LENGTH = 1200
const HEAD_LENGTH = 718
const TAIL_LENGTH = 479

export interface TitleSourceMessage {
  role: string
  text: string
  streaming?: boolean
  attachments?: readonly TitleSourceAttachment[]
}

/** Text that the user selected in a reply has `text`. All other attachments have a name. */
interface TitleSourceAttachment {
  type: string
  name?: string
  text?: string
}

/**
 * Returns the latest messages as lines that start with "User:" or "Assistant:". The user's last message is always
 * included. Null if the user hasn't written anything yet.
 */
export function buildThreadTitleConversationContext(messages: readonly TitleSourceMessage[]): string | null {
  const spokenMessages = messages
    .filter(({ role, streaming }) => (role === 'user' || role === 'assistant') && !streaming)
    .map(message => ({ user: message.role === 'user', content: contentOf(message) }))
    .filter(({ content }) => content)
  const lastUserIndex = spokenMessages.findLastIndex(({ user }) => user)
  if (lastUserIndex < 0) return null
  const maxOtherMessages = THREAD_TITLE_CONTEXT_MAX_MESSAGES - 1
  const recent =
    lastUserIndex >= spokenMessages.length - maxOtherMessages
      ? spokenMessages.slice(-THREAD_TITLE_CONTEXT_MAX_MESSAGES)
      : [
          ...spokenMessages.slice(lastUserIndex, lastUserIndex + 1),
          ...spokenMessages.slice(-maxOtherMessages),
        ]
  const lines = recent.map(
    ({ user, content }) => `${user ? 'User' : 'Assistant'}: ${truncateMiddle(content)}`,
  )
  return linesThatFit(
    lines,
    recent.findLastIndex(({ user }) => user),
  ).join('\n')
}

function contentOf({ text, attachments = [] }: TitleSourceMessage): string {
  return [collapseWhitespace(text), ...attachments.map(attachmentLabel)].filter(Boolean).join(' ')
}

function attachmentLabel({ type, name = '', text = '' }: TitleSourceAttachment): string {
  const isSelection = type === 'assistant-selection'
  const detail = collapseWhitespace(isSelection ? text : name)
  const label = isSelection ? 'assistant selection' : type
  return detail ? `[${label}: ${detail}]` : `[${label}]`
}

function truncateMiddle(content: string): string {
  const line = collapseWhitespace(content)
  if (line.length <= MAX_MESSAGE_LENGTH) return line
  return `${line.slice(0, HEAD_LENGTH)}...${line.slice(-TAIL_LENGTH)}`
}

/** Returns the required line and the newest other lines that fit, in their original order. */
function linesThatFit(lines: readonly string[], requiredIndex: number): string[] {
  const chosen = new Set([requiredIndex])
  let length = lines[requiredIndex]?.length ?? 0
  for (let index = lines.length - 1; index >= 0; index--) {
    const line = lines[index] ?? ''
    if (index === requiredIndex || length + 1 + line.length > THREAD_TITLE_CONTEXT_MAX_CHARS) continue
    chosen.add(index)
    length += 1 + line.length
  }
  return lines.filter((_, index) => chosen.has(index))
}

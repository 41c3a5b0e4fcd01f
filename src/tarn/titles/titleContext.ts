// The part of a conversation that a model is shown when it thinks up a title.
import { collapsed } from './threadTitle'

export const THREAD_TITLE_CONTEXT_MAX_MESSAGES = 12
export const THREAD_TITLE_CONTEXT_MAX_CHARS = 8000
/** Longer messages keep their beginning and their end. */
const MESSAGE_LENGTH = 1200
const MESSAGE_HEAD = 718
const MESSAGE_TAIL = 479

export interface TitleMessage {
  role: string
  text: string
  streaming?: boolean
  attachments?: readonly TitleAttachment[]
}

/** What was selected in a reply carries its text, everything else its name. */
interface TitleAttachment {
  type: string
  name?: string
  text?: string
}

/** Null while the user has said nothing. */
export function buildThreadTitleConversationContext(messages: readonly TitleMessage[]): string | null {
  const told = messages
    .filter(({ role, streaming }) => (role === 'user' || role === 'assistant') && !streaming)
    .map(message => ({ user: message.role === 'user', content: contentOf(message) }))
    .filter(({ content }) => content)
  const lastUser = told.findLastIndex(({ user }) => user)
  if (lastUser < 0) return null
  const others = THREAD_TITLE_CONTEXT_MAX_MESSAGES - 1
  const recent =
    lastUser >= told.length - others
      ? told.slice(-THREAD_TITLE_CONTEXT_MAX_MESSAGES)
      : [...told.slice(lastUser, lastUser + 1), ...told.slice(-others)]
  const lines = recent.map(({ user, content }) => `${user ? 'User' : 'Assistant'}: ${clipped(content)}`)
  return linesThatFit(
    lines,
    recent.findLastIndex(({ user }) => user),
  ).join('\n')
}

function contentOf({ text, attachments = [] }: TitleMessage): string {
  return [collapsed(text), ...attachments.map(attachmentLabel)].filter(Boolean).join(' ')
}

function attachmentLabel({ type, name = '', text = '' }: TitleAttachment): string {
  const selection = type === 'assistant-selection'
  const detail = collapsed(selection ? text : name)
  const label = selection ? 'assistant selection' : type
  return detail ? `[${label}: ${detail}]` : `[${label}]`
}

function clipped(content: string): string {
  const line = collapsed(content)
  if (line.length <= MESSAGE_LENGTH) return line
  return `${line.slice(0, MESSAGE_HEAD)}...${line.slice(-MESSAGE_TAIL)}`
}

/** The line that must be there, and then the newest that still fit. */
function linesThatFit(lines: readonly string[], must: number): string[] {
  const chosen = new Set([must])
  let length = lines[must]?.length ?? 0
  for (let place = lines.length - 1; place >= 0; place--) {
    const line = lines[place] ?? ''
    if (place === must || length + 1 + line.length > THREAD_TITLE_CONTEXT_MAX_CHARS) continue
    chosen.add(place)
    length += 1 + line.length
  }
  return lines.filter((_, place) => chosen.has(place))
}

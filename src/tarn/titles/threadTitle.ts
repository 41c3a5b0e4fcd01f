// Short titles for chats, from the suggestion of a model or from the first prompt. The app doesn't use them yet.
import { firstChars } from '../tools/payloadValues'

export const GENERIC_CHAT_THREAD_TITLE = 'New thread'
export const MAX_CHAT_THREAD_TITLE_WORDS = 6
const MAX_TITLE_LENGTH = 60

const MEANINGLESS_TITLES: ReadonlySet<string> = new Set([
  'chat',
  'conversation',
  'new chat',
  'new conversation',
  'new session',
  'new thread',
  'session',
  'thread',
  'untitled',
])

export function collapseWhitespace(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** The "..." that marks a shortened title comes on top of `maxLength`. */
export function truncateChatThreadTitle(title: string, maxLength = MAX_TITLE_LENGTH): string {
  const line = collapseWhitespace(title)
  return line.length > maxLength ? `${firstChars(line, maxLength)}...` : line
}

// Matches a block of context after the user's text, such as a pasted text. The lookbehind keeps this fast if there are
// many line breaks.
const CONTEXT_BLOCK =
  /(?<!\n)\n*<(pasted_text|terminal_context|file_comments|assistant_selection|pull_request_context|browser_annotations)>\n[\s\S]*?\n<\/\1>/g

/** Removes pasted texts, comments and other context that follows what the user wrote. */
export function promptTextWithoutContextBlocks(prompt: string): string {
  return prompt.replace(CONTEXT_BLOCK, '').trim()
}

export function buildPromptThreadTitleFallback(prompt: string): string {
  return titleFromText(promptTextWithoutContextBlocks(prompt))
}

/** Falls back to `GENERIC_CHAT_THREAD_TITLE`, so the result is never empty. */
export function sanitizeGeneratedThreadTitle(generatedTitle: string): string {
  const line = withoutReasoning(generatedTitle)
    .split(/\r?\n/)
    .map(text => text.trim())
    .find(text => text && !text.startsWith('```'))
  return titleFromText((line ?? '').replace(/^['"`]+|['"`]+$/g, ''))
}

function withoutReasoning(raw: string): string {
  return raw
    .replace(/<(?:analysis|reasoning|think)>[\s\S]*?<\/(?:analysis|reasoning|think)>/gi, '')
    .replace(/<(?:analysis|reasoning|think)>[\s\S]*$/i, '')
}

function titleFromText(text: string): string {
  const words = collapseWhitespace(text)
    .split(' ')
    .map(word => word.replace(/^[\s'"`([{]+/, '').replace(/[\s'"`)\]}:;,.!?]+$/, ''))
    .filter(Boolean)
  if (words.length === 0) return GENERIC_CHAT_THREAD_TITLE
  return truncateChatThreadTitle(words.slice(0, MAX_CHAT_THREAD_TITLE_WORDS).join(' '))
}

export function isUsableGeneratedThreadTitle(title: string | null | undefined): boolean {
  const normalizedTitle = collapseWhitespace(title ?? '').toLowerCase()
  return normalizedTitle !== '' && !MEANINGLESS_TITLES.has(normalizedTitle)
}

export function isGenericChatThreadTitle(title: string | null | undefined): boolean {
  return collapseWhitespace(title ?? '') === GENERIC_CHAT_THREAD_TITLE
}

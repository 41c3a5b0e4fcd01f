// Short titles for chats, from what a model suggests or from the words of the first prompt.
import { headOf } from '../tools/payload'

export const GENERIC_CHAT_THREAD_TITLE = 'New thread'
export const MAX_CHAT_THREAD_TITLE_WORDS = 6
const TITLE_LENGTH = 60

const NO_TITLES: ReadonlySet<string> = new Set([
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

export function collapsed(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

export function truncateChatThreadTitle(text: string, length = TITLE_LENGTH): string {
  const line = collapsed(text)
  return line.length > length ? `${headOf(line, length)}...` : line
}

// The lookbehind lets a long run of line breaks be tried once, not once for each of them.
const CONTEXT_BLOCK =
  /(?<!\n)\n*<(pasted_text|terminal_context|file_comments|assistant_selection|pull_request_context|browser_annotations)>\n[\s\S]*?\n<\/\1>/g

/** A prompt may carry pasted texts, comments and the like behind what the user wrote. */
export function promptTextWithoutContextBlocks(prompt: string): string {
  return prompt.replace(CONTEXT_BLOCK, '').trim()
}

export function buildPromptThreadTitleFallback(prompt: string): string {
  return titleOfWords(promptTextWithoutContextBlocks(prompt))
}

/** Never empty. */
export function sanitizeGeneratedThreadTitle(raw: string): string {
  const line = withoutReasoning(raw)
    .split(/\r?\n/)
    .map(text => text.trim())
    .find(text => text && !text.startsWith('```'))
  return titleOfWords((line ?? '').replace(/^['"`]+|['"`]+$/g, ''))
}

function withoutReasoning(raw: string): string {
  return raw
    .replace(/<(?:analysis|reasoning|think)>[\s\S]*?<\/(?:analysis|reasoning|think)>/gi, '')
    .replace(/<(?:analysis|reasoning|think)>[\s\S]*$/i, '')
}

function titleOfWords(text: string): string {
  const words = collapsed(text)
    .split(' ')
    .map(word => word.replace(/^[\s'"`([{]+/, '').replace(/[\s'"`)\]}:;,.!?]+$/, ''))
    .filter(Boolean)
  if (words.length === 0) return GENERIC_CHAT_THREAD_TITLE
  return truncateChatThreadTitle(words.slice(0, MAX_CHAT_THREAD_TITLE_WORDS).join(' '))
}

export function isUsableGeneratedThreadTitle(title: string | null | undefined): boolean {
  const words = collapsed(title ?? '').toLowerCase()
  return words !== '' && !NO_TITLES.has(words)
}

export function isGenericChatThreadTitle(title: string | null | undefined): boolean {
  return collapsed(title ?? '') === GENERIC_CHAT_THREAD_TITLE
}

// The one text prompt that may be open. A new one replaces it; whoever asked before gets null.
import { useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'

interface PromptDraft {
  /** What was typed over `originalText`, and whether that has become another one since. Empty when there is nothing. */
  restore: (originalText: string) => { text: string; hasConflict: boolean }
  write: (text: string, originalText: string) => void
}

export interface TextPromptRequest {
  id: number
  title: string
  /** As it was asked about. */
  originalText: string
  /** With which the field begins: what was typed before, or else what was given. */
  initial: string
  /** What was typed before began from something else than what was given. */
  hasConflict: boolean
  /** The caption of the confirming button. */
  confirm: string
  /** The title, unless given. */
  placeholder?: string
  /** Keeps the text's lines; a new one is begun with the return key. */
  multiline?: boolean
  /**
   * Where what is typed stays when the prompt goes by a touch beside it or with the app. Whoever asks takes the answer
   * away once it has arrived, and leaves what was typed since. Without it, as for a confirmation, every prompt begins
   * anew.
   */
  draft?: PromptDraft
  resolve: (text: string | null) => void
}

let pending: TextPromptRequest | null = null
let nextId = 1
const listeners = createListeners()

const current = () => pending

export function usePendingTextPrompt(): TextPromptRequest | null {
  return useSyncExternalStore(listeners.subscribe, current, current)
}

/** The trimmed text, or null when the user cancels. */
export function promptText(question: {
  title: string
  initial?: string
  confirm: string
  placeholder?: string
  multiline?: boolean
  draft?: PromptDraft
}): Promise<string | null> {
  pending?.resolve(null)
  return new Promise(resolve => {
    const { initial: originalText = '', draft } = question
    const { text, hasConflict } = draft?.restore(originalText) ?? { text: '', hasConflict: false }
    pending = { ...question, originalText, initial: text || originalText, hasConflict, id: nextId++, resolve }
    listeners.notify()
  })
}

/** What is as it was given is nothing to keep. */
export function savePromptDraft({ draft, originalText }: TextPromptRequest, text: string): void {
  draft?.write(text === originalText ? '' : text, originalText)
}

/** For a page that gives way: what was typed is kept as after a touch beside the prompt. */
export function dismissTextPrompt(): void {
  if (pending) closeTextPrompt(pending, null)
}

export function closeTextPrompt(request: TextPromptRequest, text: string | null): void {
  if (pending === request) {
    pending = null
    listeners.notify()
  }
  if (text !== null) savePromptDraft(request, text)
  request.resolve(text)
}

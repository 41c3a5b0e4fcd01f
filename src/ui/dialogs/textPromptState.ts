// The state of the text prompt. Only one can be open: a new prompt replaces it, and the previous caller gets null.
import { useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'

interface PromptDraft {
  /**
   * Returns the stored draft, or an empty `text` if there is none. `hasConflict` is true if the original text has
   * changed since the draft was written.
   */
  restore: (originalText: string) => { text: string; hasConflict: boolean }
  write: (text: string, originalText: string) => void
}

export interface TextPromptRequest {
  id: number
  title: string
  /** The text before the user edits it. */
  originalText: string
  /** The text in the field when the prompt opens: the stored draft, or else `originalText`. */
  initial: string
  /** The draft was based on a different original text. */
  hasConflict: boolean
  /** Label of the button that confirms. */
  confirm: string
  /** Default: `title`. */
  placeholder?: string
  /** Allows several lines. The return key then starts a new line. */
  multiline?: boolean
  /**
   * Keeps the typed text if the prompt is closed without an answer. After sending the text, the caller has to remove
   * the sent part from the draft. Without a draft, the field always starts with `originalText`.
   */
  draft?: PromptDraft
  resolve: (text: string | null) => void
}

let pending: TextPromptRequest | null = null
let nextId = 1
const listeners = createListeners()

const getPendingPrompt = () => pending

export function usePendingTextPrompt(): TextPromptRequest | null {
  return useSyncExternalStore(listeners.subscribe, getPendingPrompt, getPendingPrompt)
}

/** Resolves to the trimmed text, or to null if the user cancels. */
export function promptText(dialogOptions: {
  title: string
  initial?: string
  confirm: string
  placeholder?: string
  multiline?: boolean
  draft?: PromptDraft
}): Promise<string | null> {
  pending?.resolve(null)
  return new Promise(resolve => {
    const { initial: originalText = '', draft } = dialogOptions
    const { text, hasConflict } = draft?.restore(originalText) ?? { text: '', hasConflict: false }
    pending = {
      ...dialogOptions,
      originalText,
      initial: text || originalText,
      hasConflict,
      id: nextId++,
      resolve,
    }
    listeners.notify()
  })
}

/** Stores the typed text as a draft. An unchanged text isn't stored. */
export function savePromptDraft({ draft, originalText }: TextPromptRequest, text: string): void {
  draft?.write(text === originalText ? '' : text, originalText)
}

/** Called when the app leaves the current page. The typed text is stored, as after a touch outside the prompt. */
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

// The one text prompt that may be open. A new one replaces it; whoever asked before gets null.
import { useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'

export interface TextPromptRequest {
  id: number
  title: string
  initial: string
  /** The caption of the confirming button. */
  confirm: string
  /** The title, unless given. */
  placeholder?: string
  /** Keeps the text's lines; a new one is begun with the return key. */
  multiline?: boolean
  resolve: (text: string | null) => void
}

let pending: TextPromptRequest | null = null
let nextId = 1
const listeners = createListeners()

const current = () => pending

export function usePendingPrompt(): TextPromptRequest | null {
  return useSyncExternalStore(listeners.subscribe, current, current)
}

/** The trimmed text, or null when the user cancels. */
export function promptText(question: {
  title: string
  initial?: string
  confirm: string
  placeholder?: string
  multiline?: boolean
}): Promise<string | null> {
  pending?.resolve(null)
  return new Promise(resolve => {
    pending = { initial: '', ...question, id: nextId++, resolve }
    listeners.notify()
  })
}

export function finishPrompt(request: TextPromptRequest, text: string | null): void {
  if (pending === request) {
    pending = null
    listeners.notify()
  }
  request.resolve(text)
}

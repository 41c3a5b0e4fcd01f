// The one text prompt that may be open. A new one replaces it; whoever asked before gets null.
import { useSyncExternalStore } from 'react'
import { createListeners } from '../listeners'

interface KeptWords {
  /** What was typed over `given`, and whether that has become another one since. Empty when there is nothing. */
  over: (given: string) => { text: string; isOvertaken: boolean }
  write: (text: string, given: string) => void
}

export interface TextPromptRequest {
  id: number
  title: string
  /** As it was asked about. */
  given: string
  /** With which the field begins: what was typed before, or else what was given. */
  initial: string
  /** What was typed before began from something else than what was given. */
  isOvertaken: boolean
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
  words?: KeptWords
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
  words?: KeptWords
}): Promise<string | null> {
  pending?.resolve(null)
  return new Promise(resolve => {
    const { initial: given = '', words } = question
    const { text, isOvertaken } = words?.over(given) ?? { text: '', isOvertaken: false }
    pending = { ...question, given, initial: text || given, isOvertaken, id: nextId++, resolve }
    listeners.notify()
  })
}

/** What is as it was given is nothing to keep. */
export function keepTyped({ words, given }: TextPromptRequest, text: string): void {
  words?.write(text === given ? '' : text, given)
}

/** For a page that gives way: what was typed is kept as after a touch beside the prompt. */
export function leavePrompt(): void {
  if (pending) finishPrompt(pending, null)
}

export function finishPrompt(request: TextPromptRequest, text: string | null): void {
  if (pending === request) {
    pending = null
    listeners.notify()
  }
  if (text !== null) keepTyped(request, text)
  request.resolve(text)
}

// Notices about errors in a chat. A notice appears when a turn fails while the user is watching, and stays until it is
// dismissed.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { sessionErrorContent } from '@/i18n/failures/sessionErrorContent'
import type { ConversationNoticeItem, Turn } from '@/tarn/conversation/conversationTypes'
import { createListeners } from '@/ui/listeners'

type SessionError = Pick<ConversationNoticeItem, 'id' | 'text'>

/** The last error of the newest turn. Errors of older turns are not reported. */
export function latestSessionError(turns: readonly Turn[]): ConversationNoticeItem | undefined {
  return turns
    .at(-1)
    ?.items.findLast((item): item is ConversationNoticeItem => item.type === 'notice' && !!item.error)
}

interface ObservedTurn {
  sessionId?: string
  busy: boolean
  /** Id of the error that was already there before the latest turn began. */
  earlierErrorId?: string
  newError?: ConversationNoticeItem
}

/** Returns the error of the newest turn, but only if the turn was seen running before it failed. */
export function useLiveSessionError(
  sessionId: string | undefined,
  turns: readonly Turn[],
  busy: boolean,
): ConversationNoticeItem | undefined {
  const latest = latestSessionError(turns)
  const [watched, setWatched] = useState<ObservedTurn>({
    sessionId,
    busy,
    earlierErrorId: busy ? latest?.id : undefined,
  })
  if (watched.sessionId !== sessionId || (busy && !watched.busy)) {
    setWatched({ sessionId, busy, earlierErrorId: busy ? latest?.id : undefined })
  } else if (watched.busy && !busy) {
    const isNew = sessionId !== undefined && latest !== undefined && latest.id !== watched.earlierErrorId
    setWatched({ sessionId, busy, ...(isNew && { newError: latest }) })
  }
  return watched.sessionId === sessionId && !busy ? watched.newError : undefined
}

const errorsByChat = new Map<string, SessionError>()
/** Errors that the user has dismissed, for as long as the app runs. */
const dismissed = new Set<string>()
const listeners = createListeners()

const signatureOf = ({ id, text }: SessionError) => `${id}\n${text}`

function reportError(key: string, error: SessionError): () => void {
  const previous = errorsByChat.get(key)
  errorsByChat.set(key, error)
  if (!previous || signatureOf(previous) !== signatureOf(error)) listeners.notify()
  return () => {
    // Another component may have reported a newer error since. In that case, keep the newer one.
    if (errorsByChat.get(key) !== error) return
    errorsByChat.delete(key)
    listeners.notify()
  }
}

/** Reports the chat's error while the calling component is mounted. */
export function useReportSessionError(chatKey?: string, error?: SessionError): void {
  const { id, text } = error ?? {}
  useEffect(() => {
    if (!chatKey) return
    if (id && text) return reportError(chatKey, { id, text })
    if (errorsByChat.delete(chatKey)) listeners.notify()
  }, [chatKey, id, text])
}

export interface DismissibleSessionError {
  text: string
  dismiss: () => void
}

export function useSessionErrorNotice(chatKey?: string): DismissibleSessionError | null {
  const read = () => {
    const error = chatKey && errorsByChat.get(chatKey)
    return error && !dismissed.has(signatureOf(error)) ? signatureOf(error) : null
  }
  const signature = useSyncExternalStore(listeners.subscribe, read, read)
  if (signature === null) return null
  return {
    text: sessionErrorContent(signature.slice(signature.indexOf('\n') + 1)).message,
    dismiss() {
      dismissed.add(signature)
      listeners.notify()
    },
  }
}

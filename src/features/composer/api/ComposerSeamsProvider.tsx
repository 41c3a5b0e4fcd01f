// Lets components within a chat add a quote to that chat's composer, or focus it.
import { createContext, type ReactNode } from 'react'
import { useStableCallback } from '@/ui/useStableCallback'
import { focusComposer, quoteInto } from './composerInbox'

/** Adds a quote to the composer of the surrounding chat. Null outside of a chat. */
export const ComposerQuote = createContext<((textToQuote: string) => void) | null>(null)
/**
 * Focuses the composer of the surrounding chat, and returns a function that removes the hint shown there. Null outside
 * of a chat.
 */
export const ComposerFocus = createContext<(() => () => void) | null>(null)

interface ComposerSeamsProviderProps {
  /** Conversation id. */
  inboxKey: string
  /** Replaces the composer's placeholder when the composer is focused through `ComposerFocus`. */
  focusHint?: string
  /** Called when the composer is focused through `ComposerFocus`. */
  onFocus?: () => void
  children: ReactNode
}

export function ComposerSeamsProvider({
  inboxKey,
  focusHint,
  onFocus,
  children,
}: ComposerSeamsProviderProps) {
  const quote = useStableCallback((text: string) => quoteInto(inboxKey, text))
  const focus = useStableCallback(() => {
    onFocus?.()
    return focusComposer(inboxKey, focusHint)
  })
  return (
    <ComposerQuote value={quote}>
      <ComposerFocus value={focus}>{children}</ComposerFocus>
    </ComposerQuote>
  )
}

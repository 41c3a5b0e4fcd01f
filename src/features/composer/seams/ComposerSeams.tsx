// Lets what stands in a chat quote into that chat's composer, or give it the keyboard.
import { createContext, type ReactNode } from 'react'
import { useStableCallback } from '@/ui/useStableCallback'
import { focusComposer, quoteInto } from './composerInbox'

/** Null outside a chat. */
export const ComposerQuote = createContext<((text: string) => void) | null>(null)
export const ComposerFocus = createContext<(() => void) | null>(null)

interface Props {
  /** The conversation's id. */
  inboxKey: string
  /** Stands in the composer's field until something else is asked of it. */
  focusHint?: string
  /** Called as the composer gets the keyboard from here. */
  onFocus?: () => void
  children: ReactNode
}

export function ComposerSeamsProvider({ inboxKey, focusHint, onFocus, children }: Props) {
  const quote = useStableCallback((text: string) => quoteInto(inboxKey, text))
  const focus = useStableCallback(() => {
    onFocus?.()
    focusComposer(inboxKey, focusHint)
  })
  return (
    <ComposerQuote value={quote}>
      <ComposerFocus value={focus}>{children}</ComposerFocus>
    </ComposerQuote>
  )
}

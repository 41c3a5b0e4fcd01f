// Returns a growing text up to its last complete word. A word that stays incomplete is included after a short wait.
import { useEffect, useRef, useState } from 'react'
import { revealEnd } from './revealedTextEnd'

const MAX_HOLD_MS = 150

export function useStreamedText(receivedText: string, streaming: boolean): string {
  const [revealed, setRevealed] = useState(receivedText)
  const holdStartedAt = useRef<number | null>(null)
  const end = streaming ? visibleEnd(receivedText, revealed) : receivedText.length
  const isHolding = end < receivedText.length

  useEffect(() => {
    if (!isHolding) {
      holdStartedAt.current = null
      return
    }
    holdStartedAt.current ??= Date.now()
    const remainingMs = MAX_HOLD_MS - (Date.now() - holdStartedAt.current)
    const timer = setTimeout(
      () => {
        holdStartedAt.current = null
        setRevealed(receivedText)
      },
      Math.max(remainingMs, 0),
    )
    return () => clearTimeout(timer)
  }, [receivedText, isHolding])

  return isHolding ? receivedText.slice(0, end) : receivedText
}

/**
 * Returns where the visible text ends. Letters that were already shown stay visible when more of their word arrives.
 */
function visibleEnd(text: string, revealed: string): number {
  const end = text === revealed ? text.length : revealEnd(text, text.length, true)
  return end < revealed.length && text.startsWith(revealed) ? revealed.length : end
}

// For text fields in large forms. A typed letter is shown at once, and the form is updated afterwards. Only the first
// letter is reported at once, so that the form asks the user before it closes.
import { useEffect, useRef, useState } from 'react'
import { afterPaint } from '../activity/afterPaint'
import { useStableCallback } from '../useStableCallback'

export interface DeferredTextInput {
  text: string
  setText: (text: string) => void
  /** Call this when the field loses the focus. */
  onBlur: () => void
}

export function useDeferredTextInput(value: string, onChange: (text: string) => void): DeferredTextInput {
  const [typed, setTyped] = useState<string | null>(null)
  const pending = useRef<{ text: string; stop: () => void } | null>(null)
  /** Whether the form has the typed text. If its value changes afterwards, the form has changed the text itself. */
  const isAccepted = useRef(false)
  const flush = useStableCallback(() => {
    const change = pending.current
    pending.current = null
    change?.stop()
    if (!change) return
    // The form already has this text if the user has quickly deleted a letter again.
    isAccepted.current = change.text === value
    onChange(change.text)
  })
  useEffect(() => flush, [flush])
  useEffect(() => {
    if (value === typed) isAccepted.current = pending.current === null
    else if (isAccepted.current) setTyped(null)
  }, [value, typed])
  return {
    text: typed ?? value,
    setText(text) {
      isAccepted.current = false
      setTyped(text)
      pending.current?.stop()
      pending.current = { text, stop: afterPaint(flush) }
      if (typed === null) flush()
    },
    onBlur() {
      flush()
      setTyped(null)
    },
  }
}

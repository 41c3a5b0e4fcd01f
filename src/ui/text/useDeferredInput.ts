// For fields in large forms: a letter shows at once, and the form hears of it when it is on the display. While the
// field has the keyboard its text is what was typed; a form that changes the text itself says so with `setText`.
// Of the first letter it hears at once: from then on it asks before it goes.
import { useEffect, useRef, useState } from 'react'
import { afterPaint } from '../activity/afterPaint'
import { useStableCallback } from '../useStableCallback'

export interface DeferredInput {
  text: string
  setText: (text: string) => void
  /** For when the field loses the keyboard. */
  onBlur: () => void
}

export function useDeferredInput(value: string, onChange: (text: string) => void): DeferredInput {
  const [typed, setTyped] = useState<string | null>(null)
  const pending = useRef<{ text: string; stop: () => void } | null>(null)
  const flush = useStableCallback(() => {
    const change = pending.current
    pending.current = null
    change?.stop()
    if (change) onChange(change.text)
  })
  useEffect(() => flush, [flush])
  return {
    text: typed ?? value,
    setText(text) {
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

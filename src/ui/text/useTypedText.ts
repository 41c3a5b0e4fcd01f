// For fields in large forms: a letter shows at once, and the form hears of it when it is on the display. While the
// field has the keyboard its text is what was typed; a form that changes the text itself says so with `type`.
// Of the first letter it hears at once: from then on it asks before it goes.
import { useEffect, useRef, useState } from 'react'
import { afterPaint } from '../activity/afterPaint'
import { useStableCallback } from '../useStableCallback'

export interface TypedText {
  text: string
  type: (text: string) => void
  /** For when the field loses the keyboard. */
  end: () => void
}

export function useTypedText(value: string, onChange: (text: string) => void): TypedText {
  const [typed, setTyped] = useState<string | null>(null)
  const waiting = useRef<{ text: string; stop: () => void } | null>(null)
  const tell = useStableCallback(() => {
    const now = waiting.current
    waiting.current = null
    now?.stop()
    if (now) onChange(now.text)
  })
  useEffect(() => tell, [tell])
  return {
    text: typed ?? value,
    type(text) {
      setTyped(text)
      waiting.current?.stop()
      waiting.current = { text, stop: afterPaint(tell) }
      if (typed === null) tell()
    },
    end() {
      tell()
      setTyped(null)
    },
  }
}

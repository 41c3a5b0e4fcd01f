// Whether the composer is in use. Losing the focus for a moment, as between two fields or while the keyboard
// changes, does not count.
import { type RefObject, useEffect, useRef, useState } from 'react'
import { Keyboard } from 'react-native'
import type { InputHandle } from '@/platform/growingInput'
import { onKeyboardDidHide, onKeyboardWillHide } from '@/ui/keyboard/keyboardHide'
import { noteKbdEvent, startKeyboardProbe } from '@/ui/perf/keyboardProbe'
import { traceKbdSync } from '@/ui/perf/trace'
import { useStableCallback } from '@/ui/useStableCallback'

const BLUR_WAIT_MS = 180

export interface FieldFocus {
  focused: boolean
  onFocus: () => void
  onBlur: () => void
  /** A button beside the field has the focus now: who goes there with the keys still uses the composer. */
  stay: () => void
  take: () => void
  leave: () => void
  /** Something lies over the composer for a while; `giveBack` returns the focus if the field had it. */
  lend: () => void
  giveBack: () => void
}

/** `isHeld`: the composer holds something, and stays open when the keyboard goes. */
export function useFieldFocus(input: RefObject<InputHandle | null>, isHeld: () => boolean): FieldFocus {
  const [focused, setFocused] = useState(false)
  const blurring = useRef<ReturnType<typeof setTimeout>>(undefined)
  const lent = useRef(false)
  useEffect(() => () => clearTimeout(blurring.current), [])

  const willHide = useStableCallback(() => {
    clearTimeout(blurring.current)
    if (isHeld() || !focused) return
    noteKbdEvent('will-hide-collapse')
    traceKbdSync('composer collapse', () => setFocused(false))
  })
  const didHide = useStableCallback(() => {
    clearTimeout(blurring.current)
    if (isHeld()) return
    if (focused) noteKbdEvent('did-hide-collapse')
    setFocused(false)
    if (!input.current?.isFocused()) return
    noteKbdEvent('did-hide-blur')
    input.current.blur()
  })
  useEffect(() => {
    const platform = Keyboard.addListener('keyboardDidHide', didHide)
    const stops = [onKeyboardWillHide(willHide), onKeyboardDidHide(didHide), () => platform.remove()]
    return () => {
      for (const stop of stops) stop()
    }
  }, [willHide, didHide])

  return {
    focused,
    onFocus() {
      clearTimeout(blurring.current)
      startKeyboardProbe('show', 'focus')
      traceKbdSync('composer focus', () => setFocused(true))
    },
    onBlur() {
      noteKbdEvent('blur')
      clearTimeout(blurring.current)
      blurring.current = setTimeout(() => {
        noteKbdEvent('blur-timer')
        setFocused(false)
      }, BLUR_WAIT_MS)
    },
    stay: () => clearTimeout(blurring.current),
    take: useStableCallback(() => input.current?.focus()),
    leave: useStableCallback(() => {
      clearTimeout(blurring.current)
      setFocused(false)
      input.current?.blur()
    }),
    lend: useStableCallback(() => {
      lent.current = focused
    }),
    giveBack: useStableCallback(() => {
      if (lent.current) input.current?.focus()
      lent.current = false
    }),
  }
}

// Tracks whether the composer is in use. Losing the focus for a moment doesn't count, for example between two fields or
// while the keyboard changes.
import { type RefObject, useEffect, useRef, useState } from 'react'
import { Keyboard } from 'react-native'
import type { GrowingInputHandle } from '@/platform/growingInput'
import { onKeyboardDidHide, onKeyboardWillHide } from '@/ui/keyboard/keyboardHide'
import { noteKbdEvent, startKeyboardProbe } from '@/ui/perf/keyboardTimingProbe'
import { traceKbdSync } from '@/ui/perf/keyboardTrace'
import { useStableCallback } from '@/ui/useStableCallback'

const BLUR_DELAY_MS = 180

export interface FieldFocusControls {
  focused: boolean
  onFocus: () => void
  onBlur: () => void
  /**
   * Call this when a button next to the field gets the focus. A user who moves there with the Tab key is still using
   * the composer.
   */
  keepFocus: () => void
  focusInput: () => void
  blurInput: () => void
  /**
   * Call this when something covers the composer for a while. `restoreFocus` then focuses the field again if it was
   * focused before.
   */
  saveFocus: () => void
  restoreFocus: () => void
}

/**
 * `shouldStayExpanded` returns true if the composer has to stay expanded when the keyboard closes, for example because
 * it contains text.
 */
export function useFieldFocus(
  input: RefObject<GrowingInputHandle | null>,
  shouldStayExpanded: () => boolean,
): FieldFocusControls {
  const [focused, setFocused] = useState(false)
  const blurTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const hadFocus = useRef(false)
  useEffect(() => () => clearTimeout(blurTimer.current), [])

  const willHide = useStableCallback(() => {
    clearTimeout(blurTimer.current)
    if (shouldStayExpanded() || !focused) return
    noteKbdEvent('will-hide-collapse')
    traceKbdSync('composer collapse', () => setFocused(false))
  })
  const didHide = useStableCallback(() => {
    clearTimeout(blurTimer.current)
    if (shouldStayExpanded()) return
    if (focused) noteKbdEvent('did-hide-collapse')
    setFocused(false)
    if (!input.current?.isFocused()) return
    noteKbdEvent('did-hide-blur')
    input.current.blur()
  })
  useEffect(() => {
    const keyboardSubscription = Keyboard.addListener('keyboardDidHide', didHide)
    const stops = [
      onKeyboardWillHide(willHide),
      onKeyboardDidHide(didHide),
      () => keyboardSubscription.remove(),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [willHide, didHide])

  return {
    focused,
    onFocus() {
      clearTimeout(blurTimer.current)
      startKeyboardProbe('show', 'focus')
      traceKbdSync('composer focus', () => setFocused(true))
    },
    onBlur() {
      noteKbdEvent('blur')
      clearTimeout(blurTimer.current)
      blurTimer.current = setTimeout(() => {
        noteKbdEvent('blur-timer')
        setFocused(false)
      }, BLUR_DELAY_MS)
    },
    keepFocus: () => clearTimeout(blurTimer.current),
    focusInput: useStableCallback(() => input.current?.focus()),
    blurInput: useStableCallback(() => {
      clearTimeout(blurTimer.current)
      setFocused(false)
      input.current?.blur()
    }),
    saveFocus: useStableCallback(() => {
      hadFocus.current = focused
    }),
    restoreFocus: useStableCallback(() => {
      if (hadFocus.current) input.current?.focus()
      hadFocus.current = false
    }),
  }
}

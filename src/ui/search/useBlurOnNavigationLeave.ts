// Removes the focus from a text field when its screen is left. Otherwise the keyboard would stay open above the next
// screen.
import { useNavigation } from 'expo-router'
import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { dismissSearchKeyboard } from './dismissSearchKeyboard'

type ScreenEvents = {
  addListener?: (event: string, run: (event: { data?: { closing?: boolean } }) => void) => () => void
}

/** Returns null outside the screens of the router, where there is nothing to leave. */
function useScreenEvents(): ScreenEvents | null {
  try {
    // biome-ignore lint/correctness/useHookAtTopLevel: the hook throws outside a screen, and never inside
    return useNavigation() as ScreenEvents
  } catch {
    return null
  }
}

/** The field itself updates `focused`: true when it gets the focus, and false when it loses the focus. */
export function useBlurOnNavigationLeave(
  input: RefObject<TextInputHandle | null>,
  focused: RefObject<boolean>,
): void {
  const screen = useScreenEvents()
  // Store the field, because the refs of a screen are already empty while the screen unmounts.
  const lastAttached = useRef<TextInputHandle | null>(null)
  useEffect(() => {
    if (input.current) lastAttached.current = input.current
  })

  const blurField = useEffectEvent((evenWithoutFocus: boolean) => {
    const field = input.current ?? lastAttached.current
    const hadFocus = focused.current || field?.isFocused() === true
    focused.current = false
    if (evenWithoutFocus || hadFocus) field?.blur()
    if (hadFocus) dismissSearchKeyboard()
  })

  useEffect(() => {
    const stopBlur = screen?.addListener?.('blur', () => blurField(true))
    const stopClosing = screen?.addListener?.('transitionStart', event => {
      if (event.data?.closing) blurField(true)
    })
    return () => {
      stopBlur?.()
      stopClosing?.()
    }
  }, [screen])

  useEffect(
    () => () => {
      blurField(false)
      lastAttached.current = null
    },
    [],
  )
}

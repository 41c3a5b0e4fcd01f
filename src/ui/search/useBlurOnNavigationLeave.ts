// Lets a text field go when its screen is left, so that no keyboard stays open over the next one.
import { useNavigation } from 'expo-router'
import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import type { TextInputHandle } from '@/ui/text/AppTextInput'
import { dismissSearchKeyboard } from './dismissSearchKeyboard'

type ScreenEvents = {
  addListener?: (event: string, run: (event: { data?: { closing?: boolean } }) => void) => () => void
}

/** Null outside any screen of the router, where nothing can be left. */
function useScreenEvents(): ScreenEvents | null {
  try {
    // biome-ignore lint/correctness/useHookAtTopLevel: the hook throws outside a screen, and only there
    return useNavigation() as ScreenEvents
  } catch {
    return null
  }
}

/** `focused` is kept by the field: set when it gains the focus, cleared when it loses it. */
export function useBlurOnNavigationLeave(
  input: RefObject<TextInputHandle | null>,
  focused: RefObject<boolean>,
): void {
  const screen = useScreenEvents()
  // While a screen is taken down its references are already empty.
  const lastAttached = useRef<TextInputHandle | null>(null)
  useEffect(() => {
    if (input.current) lastAttached.current = input.current
  })

  const blurField = useEffectEvent((always: boolean) => {
    const field = input.current ?? lastAttached.current
    const hadFocus = focused.current || field?.isFocused() === true
    focused.current = false
    if (always || hadFocus) field?.blur()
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

// Containers that keep text fields visible above the on-screen keyboard.
import type { ComponentProps } from 'react'
import { KeyboardAvoidingView, KeyboardAwareScrollView } from '@/platform/keyboard'

/** The gap between the focused field and the keyboard. */
const FIELD_GAP = 24

export function KeyboardAvoid(props: ComponentProps<typeof KeyboardAvoidingView>) {
  return <KeyboardAvoidingView {...props} />
}

export function KeyboardAvoidScroll(props: ComponentProps<typeof KeyboardAwareScrollView>) {
  return <KeyboardAwareScrollView bottomOffset={FIELD_GAP} keyboardShouldPersistTaps="handled" {...props} />
}

// A text field that is as tall as its text, between the least and greatest height of its style. It follows a text
// that lives elsewhere, so that a letter concerns nobody else on its way to the screen.
import { type ComponentRef, type Ref, useSyncExternalStore } from 'react'
import { TextInput, type TextInputProps } from 'react-native'

export type GrowingInputHandle = ComponentRef<typeof TextInput>

export interface SubscribableText {
  subscribe: (listener: () => void) => () => void
  read: () => string
}

export interface GrowingInputProps extends Omit<TextInputProps, 'multiline' | 'value' | 'defaultValue'> {
  text: SubscribableText
  ref?: Ref<GrowingInputHandle>
}

export function GrowingInput({ text: { subscribe, read }, ...props }: GrowingInputProps) {
  return <TextInput {...props} multiline value={useSyncExternalStore(subscribe, read, read)} />
}

// A text field that grows with its text, between the `minHeight` and `maxHeight` of its style. Typing renders only this
// component, because it subscribes to the text itself.
import { type ComponentRef, type Ref, useSyncExternalStore } from 'react'
import { TextInput, type TextInputProps } from 'react-native'

export type GrowingInputHandle = ComponentRef<typeof TextInput>

export interface SubscribableText {
  subscribe: (listener: () => void) => () => void
  read: () => string
}

export interface GrowingInputProps extends Omit<TextInputProps, 'multiline' | 'value' | 'defaultValue'> {
  textSource: SubscribableText
  ref?: Ref<GrowingInputHandle>
}

export function GrowingInput({ textSource: { subscribe, read }, ...props }: GrowingInputProps) {
  return <TextInput {...props} multiline value={useSyncExternalStore(subscribe, read, read)} />
}

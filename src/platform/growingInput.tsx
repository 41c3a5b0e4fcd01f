// A text field of several lines that tells how tall its text is.
import type { ComponentRef, Ref } from 'react'
import { TextInput, type TextInputProps } from 'react-native'

export type InputHandle = ComponentRef<typeof TextInput>

export interface GrowingInputProps extends Omit<TextInputProps, 'multiline' | 'onContentSizeChange'> {
  value: string
  onTextHeight: (height: number) => void
  ref?: Ref<InputHandle>
}

export function GrowingInput({ onTextHeight, ...props }: GrowingInputProps) {
  return (
    <TextInput
      {...props}
      multiline
      onContentSizeChange={({ nativeEvent }) => onTextHeight(nativeEvent.contentSize.height)}
    />
  )
}

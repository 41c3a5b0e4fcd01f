// The browser's twin. A text area tells its text's height only while it is too small for it, and nobody tells of
// texts that were not typed.
import { useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { TextInput } from 'react-native'
import type { GrowingInputProps, InputHandle } from './growingInput'

export type { GrowingInputProps, InputHandle }

export function GrowingInput({ onTextHeight, ref, ...props }: GrowingInputProps) {
  const input = useRef<InputHandle>(null)
  useImperativeHandle(ref, () => input.current as InputHandle, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text is what changes the height
  useLayoutEffect(() => {
    const area = input.current as unknown as HTMLTextAreaElement | null
    if (!area) return
    area.style.height = '0'
    const height = area.scrollHeight
    area.style.height = ''
    onTextHeight(height)
  }, [props.value])
  return <TextInput {...props} ref={input} multiline />
}

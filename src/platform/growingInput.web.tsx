// The browser updates the text area while the user is typing. The app only writes to it when the text changes in
// another way. In older browsers, text areas can't grow by themselves, so their height is measured.
import { useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { TextInput, type TextStyle } from 'react-native'
import { observeHeight } from './browserScroll'
import type { GrowingInputHandle, GrowingInputProps, SubscribableText } from './growingInput'

export type { GrowingInputHandle, GrowingInputProps, SubscribableText }

const growsByItself = typeof CSS !== 'undefined' && CSS.supports('field-sizing', 'content')
/** No focus outline: the text cursor already shows where the focus is. */
const FIELD_STYLE = { fieldSizing: 'content', outlineStyle: 'none' } as unknown as TextStyle

export function GrowingInput({ textSource: { subscribe, read }, ref, style, ...props }: GrowingInputProps) {
  const input = useRef<GrowingInputHandle>(null)
  useImperativeHandle(ref, () => input.current as GrowingInputHandle, [])
  useLayoutEffect(() => {
    const area = input.current as unknown as HTMLTextAreaElement
    const fitHeight = () => {
      area.style.height = '0'
      area.style.height = `${area.scrollHeight}px`
    }
    const syncText = () => {
      const text = read()
      if (area.value !== text) area.value = text
      if (!growsByItself) fitHeight()
    }
    syncText()
    const stopFollowing = subscribe(syncText)
    const stopWatching = growsByItself ? undefined : observeHeight(area, fitHeight)
    return () => {
      stopFollowing()
      stopWatching?.()
    }
  }, [subscribe, read])
  return <TextInput {...props} ref={input} multiline style={[style, FIELD_STYLE]} />
}

// The browser's twin: the text area keeps its text itself, and is told only of texts that were not typed into it.
// Older browsers don't let it grow with its text; there it is measured with every letter, and when its lines break anew.
import { useImperativeHandle, useLayoutEffect, useRef } from 'react'
import { TextInput, type TextStyle } from 'react-native'
import { watchHeight } from './browserScroll'
import type { GrowingInputProps, InputHandle, TextSource } from './growingInput'

export type { GrowingInputProps, InputHandle, TextSource }

const canGrow = typeof CSS !== 'undefined' && CSS.supports('field-sizing', 'content')
/** The caret says where the keyboard is. */
const LOOK = { fieldSizing: 'content', outlineStyle: 'none' } as unknown as TextStyle

export function GrowingInput({ text: { subscribe, read }, ref, style, ...props }: GrowingInputProps) {
  const input = useRef<InputHandle>(null)
  useImperativeHandle(ref, () => input.current as InputHandle, [])
  useLayoutEffect(() => {
    const area = input.current as unknown as HTMLTextAreaElement
    const stretch = () => {
      area.style.height = '0'
      area.style.height = `${area.scrollHeight}px`
    }
    const follow = () => {
      const text = read()
      if (area.value !== text) area.value = text
      if (!canGrow) stretch()
    }
    follow()
    const stopFollowing = subscribe(follow)
    const stopWatching = canGrow ? undefined : watchHeight(area, stretch)
    return () => {
      stopFollowing()
      stopWatching?.()
    }
  }, [subscribe, read])
  return <TextInput {...props} ref={input} multiline style={[style, LOOK]} />
}

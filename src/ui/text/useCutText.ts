// Tells whether a text that is held to some lines goes on after them.
import { useState } from 'react'
import { Platform, type TextProps } from 'react-native'
import { goesOn, looksCut, startOf } from './looksCut'

export interface CutText {
  isCut: boolean
  /** What has to be drawn of the text. */
  shown: string
  /** For the text itself. */
  watch: Partial<TextProps>
}

/** While `expanded`, the last answer stands. */
export function useCutText(text: string, lines: number, expanded: boolean): CutText {
  const [isCut, setCut] = useState(() => looksCut(text, lines))
  const start = startOf(text, lines)
  const shown = expanded ? text : start
  return {
    isCut: isCut || start !== text,
    shown,
    watch: {
      numberOfLines: expanded ? undefined : lines,
      onTextLayout: ({ nativeEvent }) => {
        const { lines: seen } = nativeEvent
        if (!expanded) setCut(seen.length >= lines && goesOn(seen, shown, Platform.OS === 'android'))
      },
    },
  }
}

// Tells whether a text that is held to some lines goes on after them.
import { useState } from 'react'
import { Platform, type TextProps } from 'react-native'
import { clipToVisibleLines, isProbablyTruncated, isTruncated } from './truncation'

export interface TruncatedText {
  isTruncated: boolean
  /** What has to be drawn of the text. */
  shown: string
  /** For the text itself. */
  textProps: Partial<TextProps>
}

/** While `expanded`, the last answer stands. */
export function useTruncatedText(text: string, maxLines: number, expanded: boolean): TruncatedText {
  const [isCut, setCut] = useState(() => isProbablyTruncated(text, maxLines))
  const start = clipToVisibleLines(text, maxLines)
  const shown = expanded ? text : start
  return {
    isTruncated: isCut || start !== text,
    shown,
    textProps: {
      numberOfLines: expanded ? undefined : maxLines,
      onTextLayout: ({ nativeEvent }) => {
        const { lines: seen } = nativeEvent
        if (!expanded) setCut(seen.length >= maxLines && isTruncated(seen, shown, Platform.OS === 'android'))
      },
    },
  }
}

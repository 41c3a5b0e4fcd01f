// Detects whether a text with a line limit is truncated.
import { useState } from 'react'
import { Platform, type TextProps } from 'react-native'
import { isProbablyTruncated, isTruncated, truncateToLines } from './truncation'

export interface TruncatedText {
  isTruncated: boolean
  /** The part of the text that has to be rendered. */
  renderedText: string
  /** Props for the text component. */
  textProps: Partial<TextProps>
}

/** While `expanded` is true, `isTruncated` keeps the result that was measured before. */
export function useTruncatedText(text: string, maxLines: number, expanded: boolean): TruncatedText {
  const [isOverLineLimit, setOverLineLimit] = useState(() => isProbablyTruncated(text, maxLines))
  const start = truncateToLines(text, maxLines)
  const renderedText = expanded ? text : start
  return {
    isTruncated: isOverLineLimit || start !== text,
    renderedText,
    textProps: {
      numberOfLines: expanded ? undefined : maxLines,
      onTextLayout: ({ nativeEvent }) => {
        const { lines: visibleLines } = nativeEvent
        if (!expanded)
          setOverLineLimit(
            visibleLines.length >= maxLines &&
              isTruncated(visibleLines, renderedText, Platform.OS === 'android'),
          )
      },
    },
  }
}

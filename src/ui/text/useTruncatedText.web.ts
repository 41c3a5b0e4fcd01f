// Browsers don't report the lines of a text, but the height that it would need.
import { useState } from 'react'
import { isProbablyTruncated, truncateToLines } from './truncation'
import type { TruncatedText } from './useTruncatedText'

export type { TruncatedText }

export function useTruncatedText(text: string, maxLines: number, expanded: boolean): TruncatedText {
  const [isOverLineLimit, setOverLineLimit] = useState(() => isProbablyTruncated(text, maxLines))
  const start = truncateToLines(text, maxLines)
  const renderedText = expanded ? text : start
  return {
    isTruncated: isOverLineLimit || start !== text,
    renderedText,
    textProps: {
      numberOfLines: expanded ? undefined : maxLines,
      onLayout: ({ nativeEvent }) => {
        const { target: element } = nativeEvent as unknown as { target?: HTMLElement }
        // Heights are rounded, hence the tolerance of 1.
        if (element && !expanded) setOverLineLimit(element.scrollHeight > element.clientHeight + 1)
      },
    },
  }
}

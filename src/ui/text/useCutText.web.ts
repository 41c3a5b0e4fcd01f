// Browsers don't tell the lines of a text, but how high it would be.
import { useState } from 'react'
import { looksCut, startOf } from './looksCut'
import type { CutText } from './useCutText'

export type { CutText }

export function useCutText(text: string, lines: number, expanded: boolean): CutText {
  const [isCut, setCut] = useState(() => looksCut(text, lines))
  const start = startOf(text, lines)
  const shown = expanded ? text : start
  return {
    isCut: isCut || start !== text,
    shown,
    watch: {
      numberOfLines: expanded ? undefined : lines,
      onLayout: ({ nativeEvent }) => {
        const { target: element } = nativeEvent as unknown as { target?: HTMLElement }
        // Fonts round to parts of a pixel.
        if (element && !expanded) setCut(element.scrollHeight > element.clientHeight + 1)
      },
    },
  }
}

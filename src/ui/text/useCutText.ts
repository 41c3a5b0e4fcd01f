// Tells whether a text that is held to some lines goes on after them.
import { useState } from 'react'
import type { TextProps } from 'react-native'
import { looksCut } from './looksCut'

export interface CutText {
  isCut: boolean
  /** For the text itself. */
  watch: Partial<TextProps>
}

/** While `expanded`, the last answer stands. */
export function useCutText(text: string, lines: number, expanded: boolean): CutText {
  const [isCut, setCut] = useState(() => looksCut(text, lines))
  return {
    isCut,
    watch: {
      numberOfLines: expanded ? undefined : lines,
      onTextLayout: ({ nativeEvent }) => {
        if (expanded) return
        const shown = nativeEvent.lines.map(line => line.text).join('')
        const whole = text.replace(/[\r\n]/g, '')
        setCut(nativeEvent.lines.length >= lines && shown.replace(/[\r\n]/g, '').length < whole.length)
      },
    },
  }
}

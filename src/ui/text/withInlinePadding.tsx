// Adds a small space on both sides of a tinted or underlined piece of text. A line never breaks between these spaces
// and the text.
import type { ReactNode } from 'react'
import { hasMouse } from '@/platform/mouse'
import { Text } from './Text'

const BEFORE = '\u2009\u2060'
const AFTER = '\u2060\u2009'

export function withInlinePadding(inlineContent: ReactNode): ReactNode {
  // With a mouse, use padding instead of space characters. The user would select and copy the spaces, too, and no
  // program would find a file whose name contains them.
  if (hasMouse()) return <Text style={INLINE_PADDING}>{inlineContent}</Text>
  if (typeof inlineContent === 'string') return BEFORE + inlineContent + AFTER
  return (
    <>
      {BEFORE}
      {inlineContent}
      {AFTER}
    </>
  )
}

/** As wide as a thin space. */
const INLINE_PADDING = { paddingHorizontal: 3 } as const

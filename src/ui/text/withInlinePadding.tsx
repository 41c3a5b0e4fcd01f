// Sets a tinted or underlined piece of text apart with thin spaces. A line never breaks between them and it.
import type { ReactNode } from 'react'
import { hasMouse } from '@/platform/mouse'
import { Text } from './Text'

const BEFORE = '\u2009\u2060'
const AFTER = '\u2060\u2009'

export function withInlinePadding(inlineContent: ReactNode): ReactNode {
  // A mouse selects them, too, and no other program finds a file by a name with such spaces.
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

// Sets a tinted or underlined piece of text apart with thin spaces. A line never breaks between them and it.
import type { ReactNode } from 'react'
import { Text } from 'react-native'
import { hasMouse } from '@/platform/mouse'
import { inPortions } from './portions'

const BEFORE = '\u2009\u2060'
const AFTER = '\u2060\u2009'

export function setApart(piece: ReactNode): ReactNode {
  const isText = typeof piece === 'string'
  // A mouse selects them, too, and no other program finds a file by a name with such spaces.
  if (hasMouse()) return <Text style={APART}>{isText ? inPortions(piece) : piece}</Text>
  if (isText) return BEFORE + piece + AFTER
  return (
    <>
      {BEFORE}
      {piece}
      {AFTER}
    </>
  )
}

/** As wide as a thin space. */
const APART = { paddingHorizontal: 3 } as const

// Sets a tinted or underlined piece of text apart with thin spaces. A line never breaks between them and it.
import type { ReactNode } from 'react'
import { Text } from 'react-native'
import { notCopied } from './notCopied'
import { inPortions } from './portions'

const BEFORE = '\u2009\u2060'
const AFTER = '\u2060\u2009'

export function setApart(piece: ReactNode): ReactNode {
  const isText = typeof piece === 'string'
  // No other program finds a file by a name with such spaces.
  const style = notCopied()
  if (isText && !style) return BEFORE + piece + AFTER
  return (
    <>
      {style ? <Text style={style}>{BEFORE}</Text> : BEFORE}
      {isText ? inPortions(piece) : piece}
      {style ? <Text style={style}>{AFTER}</Text> : AFTER}
    </>
  )
}

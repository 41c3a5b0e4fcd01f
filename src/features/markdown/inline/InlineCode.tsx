// Inline code. When it names a file of the computer, a tap opens it.

import { Platform } from 'react-native'
import { visibleName } from '@/i18n/visibleText'
import { stripPathPosition } from '@/tarn/files/localPaths'
import { setApart } from '@/ui/text/setApart'
import { Text } from '@/ui/text/Text'
import { useFileOpener } from '../contexts'
import { formatDisplayPath, inlineFileName, withoutQuotes } from '../links/inlineFile'
import { useInlineStyles } from '../styles'
import { useCheckedFile } from '../useCheckedFile'

const LOOKS_ABSOLUTE = /^(?:[A-Za-z]:[\\/]|\\\\[^\\]+\\|\/)/

export function InlineCode({ text }: { text: string }) {
  if (inlineFileName(text) === null) return <PlainCode text={text} />
  const { path, line } = fileIn(text)
  return LOOKS_ABSOLUTE.test(path) ? (
    <FileReference text={text} path={path} line={line} />
  ) : (
    <CheckedInlineFile text={text} />
  )
}

function fileIn(text: string) {
  return stripPathPosition(withoutQuotes(text.trim()))
}

function PlainCode({ text }: { text: string }) {
  const styles = useInlineStyles()
  return <Text style={styles.tintedCode}>{formatDisplayPath(visibleName(text))}</Text>
}

/** A browser's button is a box: a long path would leave the page at its side, and a full stop stand alone below it. */
const ROLE = Platform.OS === 'web' ? 'link' : 'button'

function FileReference({ text, path, line }: { text: string; path: string; line?: number }) {
  const styles = useInlineStyles()
  const open = useFileOpener()
  const shown = setApart(formatDisplayPath(visibleName(text.trim())))
  if (!open) return <Text style={styles.file}>{shown}</Text>
  return (
    <Text role={ROLE} style={styles.openFile} onPress={() => open(path, line)}>
      {shown}
    </Text>
  )
}

/** A relative name shows as plain code until the computer knows it as a file. */
export function CheckedInlineFile({ text }: { text: string }) {
  const { path, line } = fileIn(text)
  const found = useCheckedFile(path)
  return found ? <FileReference text={text} path={found} line={line} /> : <PlainCode text={text.trim()} />
}

// Inline code. If it names a file on the computer, pressing it opens the file.

import { Platform } from 'react-native'
import { markInvisibleCharactersInName } from '@/i18n/invisibleCharacters'
import { stripPathPosition } from '@/tarn/files/localPaths'
import { Text } from '@/ui/text/Text'
import { withInlinePadding } from '@/ui/text/withInlinePadding'
import { formatDisplayPath, inlineFileName, stripSurroundingQuotes } from '../links/inlineFileName'
import { useFileOpener } from '../markdownContexts'
import { useMarkdownTextStyles } from '../markdownTextStyles'
import { useExistingFilePath } from '../useExistingFilePath'

const ABSOLUTE_PATH = /^(?:[A-Za-z]:[\\/]|\\\\[^\\]+\\|\/)/

export function InlineCode({ text }: { text: string }) {
  if (inlineFileName(text) === null) return <PlainCode text={text} />
  const { path, line } = parseFileReference(text)
  return ABSOLUTE_PATH.test(path) ? (
    <FileReference text={text} path={path} line={line} />
  ) : (
    <CheckedInlineFile text={text} />
  )
}

function parseFileReference(text: string) {
  return stripPathPosition(stripSurroundingQuotes(text.trim()))
}

function PlainCode({ text }: { text: string }) {
  const styles = useMarkdownTextStyles()
  return <Text style={styles.tintedCode}>{formatDisplayPath(markInvisibleCharactersInName(text))}</Text>
}

/**
 * In browsers, file names are links, because a button can't wrap like text. A long path would extend beyond the page.
 */
const FILE_REFERENCE_ROLE = Platform.OS === 'web' ? 'link' : 'button'

function FileReference({ text, path, line }: { text: string; path: string; line?: number }) {
  const styles = useMarkdownTextStyles()
  const open = useFileOpener()
  const label = withInlinePadding(formatDisplayPath(markInvisibleCharactersInName(text.trim())))
  if (!open) return <Text style={styles.file}>{label}</Text>
  return (
    <Text role={FILE_REFERENCE_ROLE} style={styles.openFile} onPress={() => open(path, line)}>
      {label}
    </Text>
  )
}

/** A relative path is shown as plain code until the computer has found the file. */
export function CheckedInlineFile({ text }: { text: string }) {
  const { path, line } = parseFileReference(text)
  const existingPath = useExistingFilePath(path)
  return existingPath ? (
    <FileReference text={text} path={existingPath} line={line} />
  ) : (
    <PlainCode text={text.trim()} />
  )
}

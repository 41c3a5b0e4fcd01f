// The route "/diff": the changes in one file.
import { Stack } from 'expo-router'
import { useState } from 'react'
import { View } from 'react-native'
import { useDiffTheme } from '@/features/code/diffRowColors'
import { useT } from '@/i18n'
import type { DiffLine } from '@/tarn/files/unifiedPatch'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { CodeHeaderTitle, HeaderBlur, HeaderButton } from '@/ui/navigation/headerComponents'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useWrapPreference } from '@/ui/navigation/lineWrapPreference'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { AppText } from '@/ui/text/AppText'
import { VerbatimText } from '@/ui/text/Text'
import { useColors } from '@/ui/theme/theme'
import { type CodeRow, CodeView } from '../CodeView'
import { FilePreviewNotice } from '../previews/FilePreviewNotice'
import { splitPath } from '../splitPath'
import { ChangedLineCounts, STATUS_LETTER } from './ChangedLineCounts'
import { cachedDiff } from './diffCache'
import { useHighlightedDiff } from './useHighlightedDiff'

/**
 * Shows a diff that was prepared before navigation: the route carries only an id, and the file
 * with its lines is looked up in the diff cache. The lines are highlighted and turned into rows
 * for the code view, while the header shows the status letter, folder and line counts. If the
 * cache has no entry for the id, a notice asks the user to open the diff again.
 */
const NO_LINES: DiffLine[] = []

export function DiffRoute() {
  const t = useT()
  const { id = '' } = useRouteParams<{ id?: string }>()
  // Read only once, because the cache may drop this diff when others are opened.
  const [file] = useState(() => cachedDiff(id))
  const [wrap, toggleWrap] = useWrapPreference(true)
  const { add, del, status } = useDiffTheme()
  // The hooks below must run on every render, even without a file, so missing lines and a missing
  // path get empty fallbacks. The shared constant keeps the same array between renders.
  const lines = file?.lines ?? NO_LINES
  const runs = useHighlightedDiff(lines, file?.relative ?? '').map(line => line.runs)
  // Makes exactly one row for each diff line, hunk headers included, so that a row and its
  // highlighted runs share an index; filtering here would shift the colors. A removed line exists
  // only in the old file and takes its old number, while added and unchanged lines take the new
  // one. An unchanged line that moved from 10 to 12 is therefore shown as 12.
  const rows = lines.map(({ kind, text, oldNumber, newNumber }): CodeRow => {
    if (kind === 'hunk') return { number: null, text, isHunkHeader: true }
    if (kind === 'add') return { number: newNumber, text, sign: '+', tone: add }
    if (kind === 'del') return { number: oldNumber, text, sign: '−', tone: del }
    return { number: newNumber, text, sign: ' ' }
  })
  const { name, dir } = splitPath(file?.relative ?? '')
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          headerTitleAlign: 'center',
          // The folder is empty for a file at the top level, so "/" stands in for it. The letter
          // and the counts need the cached file and are left out without it.
          headerTitle: () => (
            <CodeHeaderTitle name={name}>
              {file && (
                <AppText variant="caption" style={{ color: status[file.status] }}>
                  {STATUS_LETTER[file.status]}{' '}
                </AppText>
              )}
              {dir || '/'}
              <VerbatimText>{'\u00a0 '}</VerbatimText>
              {file && <ChangedLineCounts counts={file} />}
            </CodeHeaderTitle>
          ),
          headerLeft: () => <BackOrCloseButton onPress={leaveScreen} />,
          headerRight: () => (
            <HeaderButton
              icon="wrap"
              on={wrap}
              label={wrap ? t("Don't wrap lines") : t('Wrap lines')}
              onPress={toggleWrap}
            />
          ),
        }}
      />
      {file ? (
        <CodeView rows={rows} runs={runs} wrap={wrap} resetKey={file.relative} />
      ) : (
        <FilePreviewNotice message={t('This diff is no longer available. Open it again from Changes.')} />
      )}
      <HeaderBlur color={useColors().sheet} />
    </View>
  )
}

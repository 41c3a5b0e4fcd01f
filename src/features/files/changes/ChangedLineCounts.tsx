// The short forms in which changes are counted.

import { useDiffTheme } from '@/features/code/diffTheme'
import type { ChangedFile, FileChangeStatus } from '@/tarn/files/unifiedPatch'
import { Text } from '@/ui/text/Text'

export const STATUS_LETTER: Readonly<Record<FileChangeStatus, string>> = {
  modified: 'M',
  added: 'A',
  deleted: 'D',
  untracked: 'U',
}

/** Digits in groups of three, in every language. */
export const formatCount = (count: number) => count.toLocaleString('en-US')

/** Stands inside a text. */
export function ChangedLineCounts({
  file: { additions, deletions },
}: {
  file: Pick<ChangedFile, 'additions' | 'deletions'>
}) {
  const { add, del } = useDiffTheme()
  return (
    <>
      {additions > 0 && <Text style={{ color: add.fg }}>{`+${formatCount(additions)} `}</Text>}
      {deletions > 0 && <Text style={{ color: del.fg }}>{`-${formatCount(deletions)}`}</Text>}
    </>
  )
}

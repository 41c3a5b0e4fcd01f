// Short texts that summarize changes: the letter of a file's status, and the number of changed lines.

import { useDiffTheme } from '@/features/code/diffRowColors'
import type { ChangedFile, FileChangeStatus } from '@/tarn/files/unifiedPatch'
import { Text } from '@/ui/text/Text'

export const STATUS_LETTER: Readonly<Record<FileChangeStatus, string>> = {
  modified: 'M',
  added: 'A',
  deleted: 'D',
  untracked: 'U',
}

/** Formats a number with commas in every language: 12345 → "12,345". */
export const formatCount = (count: number) => count.toLocaleString('en-US')

/**
 * The number of lines that git reports as added and removed. Renders inline, so it has to be inside a `Text`. For the
 * steps of an agent, use `StepLineCounts`.
 */
export function ChangedLineCounts({
  counts: { additions, deletions },
}: {
  counts: Pick<ChangedFile, 'additions' | 'deletions'>
}) {
  const { add, del } = useDiffTheme()
  return (
    <>
      {additions > 0 && <Text style={{ color: add.fg }}>{`+${formatCount(additions)} `}</Text>}
      {deletions > 0 && <Text style={{ color: del.fg }}>{`-${formatCount(deletions)}`}</Text>}
    </>
  )
}

// Builds the diff of a file for display. If the staged version differs from the current file, each gets its own
// section, because a commit only takes the staged one.
import { type TextKey, t } from '@/i18n'
import type { ChangedFile, DiffLine } from '@/tarn/files/unifiedPatch'
import { isSameChange } from '@/tarn/git/changedFiles'
import type { WorkingTreeFile } from '@/tarn/methods/gitMethods'

const TYPE_CHANGE_TEXTS: Readonly<Record<NonNullable<ChangedFile['became']>, TextKey>> = {
  link: 'Symbolic link',
  program: 'Made executable',
  plain: 'Now a regular file',
}

const hunkHeader = (text: string): DiffLine => ({ kind: 'hunk', text, oldNumber: null, newNumber: null })

export function buildDiffLines(file: WorkingTreeFile): DiffLine[] {
  const { stagedVersion, unstaged } = file
  if (!stagedVersion || !unstaged) return linesOfChange(file)
  const isReverted = isSameChange(stagedVersion, file)
  return [
    hunkHeader(isReverted ? t('Staged, but the file has since been changed back') : t('Staged')),
    ...linesOfChange(stagedVersion),
    ...(isReverted ? [] : [hunkHeader(t('Current file')), ...linesOfChange(file)]),
  ]
}

function linesOfChange({ movedFrom, became, lines }: ChangedFile): DiffLine[] {
  return [
    ...(movedFrom === undefined ? [] : [hunkHeader(t('Renamed from {name}', { name: movedFrom }))]),
    ...(became ? [hunkHeader(t(TYPE_CHANGE_TEXTS[became]))] : []),
    ...lines,
  ]
}

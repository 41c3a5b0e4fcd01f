// All that can be seen of a changed file: what became of it, and what a commit would take where that isn't all of it.
import { type TextKey, t } from '@/i18n'
import type { ChangedFile, DiffLine } from '@/tarn/files/unifiedPatch'
import { isSameChange } from '@/tarn/git/changedFiles'
import type { WorkingFile } from '@/tarn/methods/git'

const BECAME: Readonly<Record<NonNullable<ChangedFile['became']>, TextKey>> = {
  link: 'Symbolic link',
  program: 'Made executable',
  plain: 'Now a regular file',
}

const head = (text: string): DiffLine => ({ kind: 'hunk', text, oldNumber: null, newNumber: null })

export function wholeDiff(file: WorkingFile): DiffLine[] {
  const { inCommit, unstaged } = file
  if (!inCommit || !unstaged) return diffOf(file)
  const isBack = isSameChange(inCommit, file)
  return [
    head(isBack ? t('Staged, but the file has since been changed back') : t('Staged')),
    ...diffOf(inCommit),
    ...(isBack ? [] : [head(t('Current file')), ...diffOf(file)]),
  ]
}

function diffOf({ movedFrom, became, lines }: ChangedFile): DiffLine[] {
  return [
    ...(movedFrom === undefined ? [] : [head(t('Renamed from {name}', { name: movedFrom }))]),
    ...(became ? [head(t(BECAME[became]))] : []),
    ...lines,
  ]
}

// Summarizes a folder's contents in one line. If something couldn't be loaded, a folder without known items is called
// "Unknown" instead of "Empty folder".
import { type TextKey, t } from '@/i18n'
import type { FolderCounts } from '@/tarn/space/spaceItems'

export function formatSpaceFolderSummary(
  { documents, images, others }: FolderCounts,
  isComplete: boolean,
): string {
  const labelsAndCounts: [TextKey, number][] = [
    ['{n} document|{n} documents', documents],
    ['{n} image|{n} images', images],
    ['{n} other item|{n} other items', others],
  ]
  const parts = labelsAndCounts.flatMap(([label, n]) => (n > 0 ? t(label, { n }) : []))
  return parts.join(' · ') || (isComplete ? t('Empty folder') : t('Unknown'))
}

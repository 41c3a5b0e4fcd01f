// What lies in a folder of the space, in one line. Where something couldn't be read, none is called empty.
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

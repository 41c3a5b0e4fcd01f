// What lies in a folder of the space, in one line. Where something couldn't be read, none is called empty.
import { type TextKey, t } from '@/i18n'
import type { FolderCounts } from '@/tarn/space/items'

export function formatSpaceFolderSummary(
  { documents, images, others }: FolderCounts,
  isWhole: boolean,
): string {
  const counted: [TextKey, number][] = [
    ['{n} document|{n} documents', documents],
    ['{n} image|{n} images', images],
    ['{n} other item|{n} other items', others],
  ]
  const parts = counted.flatMap(([words, n]) => (n > 0 ? t(words, { n }) : []))
  return parts.join(' · ') || (isWhole ? t('Empty folder') : t('Unknown'))
}

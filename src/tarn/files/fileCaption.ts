// The caption below a file's name.
import { t } from '@/i18n'
import { extensionOf, fileKind, formatFileSize, KIND_LABELS } from './fileKind'

interface CaptionedFile {
  name: string
  mimeType?: string
  size?: number
}

/**
 * Returns a text such as "PDF · 1.50 KB". For source files, it starts with the extension. `measuredSize` is the current
 * size, if the computer has been asked for it.
 */
export function fileCaption({ name, mimeType, size }: CaptionedFile, measuredSize = size): string {
  const kind = fileKind(name, mimeType)
  const extension = extensionOf(name)
  const label = kind === 'code' && extension ? extension.toUpperCase() : t(KIND_LABELS[kind])
  return measuredSize && measuredSize > 0 ? `${label} · ${formatFileSize(measuredSize)}` : label
}

// Phones have the Chinese table for the first frame that needs it, and never read it before.
import type { TranslationTable } from './translate'

export const loadChineseTranslationsSync = (): TranslationTable | null =>
  (require('./zh/zh') as typeof import('./zh/zh')).zh

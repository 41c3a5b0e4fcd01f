// On phones, the Chinese texts can be loaded synchronously, when a frame first needs them. In browsers, this returns
// null.
import type { TranslationTable } from './translate'

export const loadChineseTranslationsSync = (): TranslationTable | null =>
  (require('./zh/zh') as typeof import('./zh/zh')).zh

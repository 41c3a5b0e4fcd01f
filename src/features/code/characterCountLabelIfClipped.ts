// Returns a label such as "900 characters" for code whose end isn't visible, so that the user knows how much will be
// copied.
import { t } from '@/i18n'
import { isCodeBlockLikelyClipped } from '@/i18n/invisibleCharacters'

export const characterCountLabelIfClipped = (text: string): string =>
  isCodeBlockLikelyClipped(text) ? t('{n} characters', { n: text.length }) : ''

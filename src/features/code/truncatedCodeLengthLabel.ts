// How much is copied of a code whose end may lie out of sight. Empty where what is seen tells it.
import { t } from '@/i18n'
import { isCodeCutOffOnScreen } from '@/i18n/visibleText'

export const truncatedCodeLengthLabel = (text: string): string =>
  isCodeCutOffOnScreen(text) ? t('{n} characters', { n: text.length }) : ''

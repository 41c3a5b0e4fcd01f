// How much is copied of a code whose end may lie out of sight. Empty where what is seen tells it.
import { t } from '@/i18n'
import { seemsShorter } from '@/i18n/visibleText'

export const codeSize = (text: string): string =>
  seemsShorter(text) ? t('{n} characters', { n: text.length }) : ''

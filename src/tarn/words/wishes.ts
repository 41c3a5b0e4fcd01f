// What somebody who waits wants of the user.
import { t } from '@/i18n'

export const wishWords = (wish: 'approval' | 'question' | undefined): string =>
  wish === 'question' ? t('Has a question for you') : t('Needs your approval')

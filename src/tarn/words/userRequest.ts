// What somebody who waits wants of the user.
import { t } from '@/i18n'

export const userRequestText = (request: 'approval' | 'question' | undefined): string =>
  request === 'question' ? t('Has a question for you') : t('Needs your approval')

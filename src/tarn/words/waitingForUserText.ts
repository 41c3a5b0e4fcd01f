// Says what a waiting chat or Tarnbot needs from the user.
import { t } from '@/i18n'

export const waitingForUserText = (request: 'approval' | 'question' | undefined): string =>
  request === 'question' ? t('Has a question for you') : t('Needs your approval')

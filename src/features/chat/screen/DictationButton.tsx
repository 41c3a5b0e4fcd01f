// Tells the user to dictate with the phone's keyboard, which has its own microphone button.

import { t } from '@/i18n'
import { tell } from '@/ui/dialogs/dialogQueue'
import { RoundButton } from '@/ui/forms/RoundButton'
import { haptics } from '@/ui/haptics'

const HINT = {
  en: 'Use your keyboard’s dictation microphone on this device.',
  zh: '请使用系统键盘上的语音听写按钮直接输入。',
}

export function DictationButton() {
  const showHint = () => {
    haptics.selection()
    tell(t('Voice input'), t(HINT))
  }
  return <RoundButton icon="mic" label={t('Dictate')} onPress={showHint} />
}

// How a turn ended, or got stuck, and what can be done about it.

import { useT } from '@/i18n'
import type { OutcomeItem } from '@/tarn/conversation/types'
import { type OutcomeState, outcomeText, retryLabel } from '@/tarn/words/turnOutcome'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { useMinute } from '@/ui/time/useMinute'
import { useOneAtATime } from '@/ui/useOneAtATime'
import type { InspectError } from '../contexts'
import { useTranscriptActions } from '../transcriptActions'
import { useAboutThisChat } from '../useAboutThisChat'
import { NoticeRow } from './NoticeRow'

interface OutcomeNoticeProps {
  item: Omit<OutcomeItem, 'type' | 'state'> & { state: OutcomeState }
  onError?: InspectError
}

export function OutcomeNotice({ item, onError }: OutcomeNoticeProps) {
  const t = useT()
  const actions = useTranscriptActions()
  const { busy, run } = useOneAtATime({ about: useAboutThisChat() })
  const { id, turnId, state, retry, detail, retryAt } = item
  const tryAgain = (how: 'continue' | 'resend') => {
    void run(t('Couldn’t try again'), async () => {
      haptics.send()
      await actions?.retry(turnId, how)
    })
  }
  return (
    <NoticeRow text={outcomeText(state, { retryAt, now: useMinute() })}>
      {retry && actions && (
        <PillButton label={retryLabel(state)} disabled={busy} onPress={() => tryAgain(retry)} />
      )}
      {detail && onError && (
        <PillButton
          look="link"
          label={t('Details')}
          onPress={() => onError({ type: 'notice', id, text: detail, error: true })}
        />
      )}
    </NoticeRow>
  )
}

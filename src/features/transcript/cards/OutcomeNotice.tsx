// Explains why a turn is stuck or how it ended, and offers to try again. In chats, it is only used for stuck turns.
// `TurnOutcomeOverlay` explains how a turn ended.

import { useT } from '@/i18n'
import type { TurnOutcomeItem } from '@/tarn/conversation/conversationTypes'
import { outcomeText, retryLabel, type TurnOutcomeState } from '@/tarn/words/turnStatusTexts'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useTranscriptActions } from '../transcriptActions'
import type { ShowErrorDetails } from '../transcriptContexts'
import { useTrackCurrentChatTitle } from '../useTrackCurrentChatTitle'
import { TranscriptNoticeRow } from './TranscriptNoticeRow'

/**
 * Leaves out `type` and narrows `state`, so a caller can pass an outcome that isn't a complete
 * transcript item. Without `onError`, the notice has no "Details" button.
 */
interface OutcomeNoticeProps {
  item: Omit<TurnOutcomeItem, 'type' | 'state'> & { state: TurnOutcomeState }
  onError?: ShowErrorDetails
}

export function OutcomeNotice({ item, onError }: OutcomeNoticeProps) {
  const t = useT()
  const actions = useTranscriptActions()
  const { busy, run } = useOneAtATime({ trackTitle: useTrackCurrentChatTitle() })
  const { id, turnId, state, retry, detail, retryAt } = item
  // `how` comes from the item's `retry` and is handed on with the turn's id, so the item decides
  // between continuing the turn and sending it again. The haptic comes before the request and thus
  // doesn't wait for the computer.
  const tryAgain = (how: 'continue' | 'resend') => {
    void run(t('Couldn’t try again'), async () => {
      haptics.send()
      await actions?.retry(turnId, how)
    })
  }
  // The text is worked out from `retryAt` and the computer's time, as opposed to the phone's
  // clock. Each button needs two things: "retry" a way to retry and the transcript's actions,
  // "Details" a detail text and a handler. The detail is wrapped as an error notice under this
  // item's own id.
  return (
    <TranscriptNoticeRow text={outcomeText(state, { retryAt, now: useComputerTime() })}>
      {retry && actions && (
        <PillButton label={retryLabel(state)} disabled={busy} onPress={() => tryAgain(retry)} />
      )}
      {detail && onError && (
        <PillButton
          variant="link"
          label={t('Details')}
          onPress={() => onError({ type: 'notice', id, text: detail, error: true })}
        />
      )}
    </TranscriptNoticeRow>
  )
}

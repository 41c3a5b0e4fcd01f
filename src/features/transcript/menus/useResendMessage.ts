// Sends the message of a turn again. The new reply replaces the old one.

import { useT } from '@/i18n'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { MIN_USER_REACTION_MS } from '@/ui/consent/accidentalTapFilter'
import { haptics } from '@/ui/haptics'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useTranscriptActions } from '../transcriptActions'
import { useTrackCurrentChatTitle } from '../useTrackCurrentChatTitle'
import { retryTarget } from './messageToRetryOrFork'

/**
 * Returns null if the turn has no message that can be sent again. If there are newer turns, a copy is sent as a new
 * message. Otherwise, the computer would delete these turns.
 */
export function useResendMessage(
  turn: Turn,
  hasNewerTurn = false,
): { busy: boolean; send: () => void } | null {
  const t = useT()
  const actions = useTranscriptActions()
  const { busy, run } = useOneAtATime({
    minBusyMs: MIN_USER_REACTION_MS,
    trackTitle: useTrackCurrentChatTitle(),
  })
  const target = retryTarget(turn)
  if (!actions || !target) return null
  const send = () =>
    void run(t('Couldn’t try again'), () => {
      haptics.send()
      return hasNewerTurn
        ? actions.resendAsNewMessage(target.messageId)
        : actions.editAndResend(target.messageId, target.text)
    })
  return { busy, send }
}

// Asks the user what to do when a running turn has made no progress for a while. The time is measured on the phone, so
// the computer's clock doesn't matter.
import { useEffect, useState } from 'react'
import { useIsComputerConnectedOrUnknown } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import type { LiveTurnHeaderItem } from '@/tarn/conversation/conversationTypes'
import { isStalled, stallDeadline, stallView } from '@/tarn/words/turnStatusTexts'
import { useAppActive } from '@/ui/activity/appActive'
import { PillButton } from '@/ui/forms/PillButton'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { type TranscriptActions, useTranscriptActions } from '../transcriptActions'
import { useTrackCurrentChatTitle } from '../useTrackCurrentChatTitle'
import { OutcomeNotice } from './OutcomeNotice'
import { TranscriptNoticeRow } from './TranscriptNoticeRow'

export function StallNotice({ item }: { item: LiveTurnHeaderItem }) {
  const actions = useTranscriptActions()
  const isReachable = useIsComputerConnectedOrUnknown()
  const isActive = useAppActive()
  // In these cases the agent isn't stalled: it waits for the user's answer, the computer is unreachable, or the app is
  // in the background.
  if (!actions || item.waitingFor || !isReachable || !isActive) return null
  // The key restarts the timer whenever the turn makes progress.
  return <StallTimer key={item.lastEventAt} item={item} actions={actions} />
}

function StallTimer({ item, actions }: { item: LiveTurnHeaderItem; actions: TranscriptActions }) {
  const t = useT()
  const { busy, run } = useOneAtATime({ trackTitle: useTrackCurrentChatTitle() })
  /** When this phone noticed the last progress. */
  const [seenAt] = useState(Date.now)
  const [now, setNow] = useState(seenAt)
  const [keptWaitingAt, setKeptWaitingAt] = useState<number>()

  const deadline = stallDeadline(seenAt, keptWaitingAt)
  useEffect(() => {
    // Timers can fire slightly too early. Use at least the time of the deadline, or the turn wouldn't count as stalled.
    const timer = setTimeout(() => setNow(Math.max(Date.now(), deadline)), Math.max(0, deadline - Date.now()))
    return () => clearTimeout(timer)
  }, [deadline])

  const stalled = isStalled({ live: true, waitingForPerson: false, seenAt, keptWaitingAt }, now)
  const view = stallView(stalled, useDeliveryStatus(stalled, actions))
  if (view === 'none') return null
  if (view !== 'waiting') {
    const state = view === 'failed' ? 'start-failed' : view
    const { id, turnId = null } = item
    return <OutcomeNotice item={{ id: `${id}:stalled`, turnId, state, retry: 'resend' }} />
  }
  return (
    <TranscriptNoticeRow text={t("Tarn hasn't responded yet…")}>
      {item.safetyHold && (
        <PillButton
          label={t('Try again')}
          disabled={busy}
          onPress={() =>
            void run(t('Couldn’t try again'), () => actions.retry(item.turnId ?? null, 'continue'))
          }
        />
      )}
      <PillButton label={t('Keep waiting')} onPress={() => setKeptWaitingAt(Date.now())} />
      <PillButton
        variant="link"
        label={t('Stop')}
        disabled={busy}
        onPress={() => void run(t('Couldn’t stop'), actions.stop)}
      />
    </TranscriptNoticeRow>
  )
}

/** Checks once for each stall whether the last message reached the agent. */
function useDeliveryStatus(stalled: boolean, actions: TranscriptActions) {
  const [status, setStatus] = useState<'ok' | 'uncertain' | 'failed' | null>(null)
  useEffect(() => {
    if (!stalled) return
    let isCancelled = false
    const updateStatus = (next: typeof status) => {
      if (!isCancelled) setStatus(next)
    }
    actions.delivery().then(updateStatus, () => {})
    return () => {
      isCancelled = true
      setStatus(null)
    }
  }, [stalled, actions])
  return status
}

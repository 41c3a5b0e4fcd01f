// Asks what to do when a working turn has not moved for a while. The wait is this phone's own: it begins when the phone
// last saw the turn move, whatever the clocks of the computer say.
import { useEffect, useState } from 'react'
import { useWithinReach } from '@/features/connection/useConnection'
import { useT } from '@/i18n'
import type { LiveHeaderItem } from '@/tarn/conversation/types'
import { isStalled, stallDeadline, stallView } from '@/tarn/words/turnOutcome'
import { useAppActive } from '@/ui/activity/appActive'
import { PillButton } from '@/ui/forms/PillButton'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { type TranscriptActions, useTranscriptActions } from '../transcriptActions'
import { useAboutThisChat } from '../useAboutThisChat'
import { NoticeRow } from './NoticeRow'
import { OutcomeNotice } from './OutcomeNotice'

export function StallNotice({ item }: { item: LiveHeaderItem }) {
  const actions = useTranscriptActions()
  const isHeard = useWithinReach()
  const isActive = useAppActive()
  // While the user is asked something, or the link is gone or the phone put away, it is not the agent who is slow.
  if (!actions || item.waitingFor || !isHeard || !isActive) return null
  // Each move of the turn begins a new wait.
  return <Wait key={item.lastEventAt} item={item} actions={actions} />
}

function Wait({ item, actions }: { item: LiveHeaderItem; actions: TranscriptActions }) {
  const t = useT()
  const { busy, run } = useOneAtATime({ about: useAboutThisChat() })
  const [seenAt] = useState(Date.now)
  const [now, setNow] = useState(seenAt)
  const [keptWaitingAt, keepWaiting] = useState<number>()

  const deadline = stallDeadline(seenAt, keptWaitingAt)
  useEffect(() => {
    // Timers may fire a moment early; the deadline has passed all the same.
    const timer = setTimeout(() => setNow(Math.max(Date.now(), deadline)), Math.max(0, deadline - Date.now()))
    return () => clearTimeout(timer)
  }, [deadline])

  const stalled = isStalled({ live: true, waitingForPerson: false, seenAt, keptWaitingAt }, now)
  const view = stallView(stalled, useDelivery(stalled, actions))
  if (view === 'none') return null
  if (view !== 'waiting') {
    const state = view === 'failed' ? 'start-failed' : view
    const { id, turnId = null } = item
    return <OutcomeNotice item={{ id: `${id}:stalled`, turnId, state, retry: 'resend' }} />
  }
  return (
    <NoticeRow text={t("Tarn hasn't responded yet…")}>
      {item.safetyHold && (
        <PillButton
          label={t('Try again')}
          disabled={busy}
          onPress={() =>
            void run(t('Couldn’t try again'), () => actions.retry(item.turnId ?? null, 'continue'))
          }
        />
      )}
      <PillButton label={t('Keep waiting')} onPress={() => keepWaiting(Date.now())} />
      <PillButton
        look="link"
        label={t('Stop')}
        disabled={busy}
        onPress={() => void run(t('Couldn’t stop'), actions.stop)}
      />
    </NoticeRow>
  )
}

/** Asks once for each stall whether the message reached the agent. */
function useDelivery(stalled: boolean, actions: TranscriptActions) {
  const [verdict, setVerdict] = useState<'ok' | 'uncertain' | 'failed' | null>(null)
  useEffect(() => {
    if (!stalled) return
    let isOver = false
    const take = (answer: typeof verdict) => {
      if (!isOver) setVerdict(answer)
    }
    actions.delivery().then(take, () => {})
    return () => {
      isOver = true
      setVerdict(null)
    }
  }, [stalled, actions])
  return verdict
}

// Which runs of scheduled tasks ended without the user having looked.
import { useEffect, useRef } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useFollowedPart } from '@/features/connection/useFollowed'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { isRunUnread, type TaskSnapshot, unreadRunCount } from '@/tarn/live/tasks'
import { oncePer } from '@/tarn/once'
import { useAppActive } from '@/ui/activity/appActive'

const countOf = oncePer(unreadRunCount)
const unreadOf = oncePer(({ runs }: TaskSnapshot) => runs.filter(isRunUnread))

/** The home shows it: neither its first frame nor a chat that is opened then waits for a computer's whole past. */
export function useUnseenRuns(): number {
  const painted = usePostFirstPaint()
  return useFollowedPart(
    painted ? 'tasks' : null,
    state => (state ? countOf(state) : 0),
    'subscribeAfterLists',
  )
}

/**
 * What a task did is seen in its chat, however the user came there. `place` is that chat, or the Tarnbot who worked in his
 * own. Only a list that is there is looked through: a chat that is opened first waits for no computer's past.
 */
export function useSeesRuns(place: string, isShown: boolean): void {
  const { command } = useConnection()
  const inSight = useAppActive() && isShown
  const unread = useFollowedPart(
    inSight ? 'tasks' : null,
    state =>
      state &&
      unreadOf(state).find(({ threadId, projectId }) => threadId === place || projectId === place)?.id,
    'listen',
  )
  // Whoever then marks it as new at the computer wants it to stay so.
  const marked = useRef<string>(undefined)
  useEffect(() => {
    if (!unread || unread === marked.current) return
    marked.current = unread
    command('automations.markRunRead', { runId: unread, unread: false }).catch(() => {})
  }, [unread, command])
}

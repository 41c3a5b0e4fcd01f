// Counts the unread runs of scheduled tasks, and marks a run as read when the user sees it in its chat.
import type { AutomationRun } from '@tarn/shared/automations/task'
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useLiveStatePart } from '@/features/connection/useLiveState'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { isRunUnread, type TaskSnapshot, unreadRunCount } from '@/tarn/live/automationTasks'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { useAppActive } from '@/ui/activity/appActive'

const unreadCountOf = memoizePerObject(unreadRunCount)
const unreadRunsOf = memoizePerObject(({ runs }: TaskSnapshot) => runs.filter(isRunUnread))

/**
 * Returns the number of unread runs. The run history is loaded late, so that neither the first frame nor a chat that
 * opens at startup has to wait for it.
 */
export function useUnreadTaskRunCount(): number {
  const isPainted = usePostFirstPaint()
  return useLiveStatePart(
    isPainted ? 'tasks' : null,
    state => (state ? unreadCountOf(state) : 0),
    'subscribeAfterLists',
  )
}

/**
 * Marks a run as read when its chat shows a turn that ended after the run began. Uses the run history only if it is
 * already loaded, so that a chat never waits for it. `chatId` is the id of the thread on the computer, which differs
 * from `conversationId` for a Tarnbot.
 */
export function useMarkTaskRunsRead(
  conversationId: string,
  chatId: string | undefined,
  isChatVisible: boolean,
): void {
  const { command } = useConnection()
  const isVisible = useAppActive() && isChatVisible
  const workspace = useWorkspaceStore()
  const readLastTurnEnd = () => workspace.turns(conversationId).turns.at(-1)?.completedAt ?? 0
  const lastTurnEnd = useSyncExternalStore(workspace.subscribe, readLastTurnEnd, readLastTurnEnd)
  const isSeen = ({ threadId, startedAt, createdAt }: AutomationRun) =>
    threadId === chatId && Date.parse(startedAt ?? createdAt) <= lastTurnEnd
  // One string instead of a list, because the value must be identical until something changes.
  const seenRunIds = useLiveStatePart(
    isVisible ? 'tasks' : null,
    state => (state ? unreadRunsOf(state).filter(isSeen) : []).map(({ id }) => id).join(' '),
    'listen',
  )
  // Each run is marked only once, because the user may mark it as unread at the computer afterwards.
  const markedRunIds = useRef(new Set<string>())
  useEffect(() => {
    for (const runId of seenRunIds.split(' ')) {
      if (!runId || markedRunIds.current.has(runId)) continue
      markedRunIds.current.add(runId)
      command('automations.markRunRead', { runId, unread: false }).catch(() =>
        markedRunIds.current.delete(runId),
      )
    }
  }, [seenRunIds, command])
}

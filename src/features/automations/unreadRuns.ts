// Which runs of scheduled tasks ended without the user having looked.
import type { AutomationRun } from '@tarn/shared/automations/task'
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useLiveStatePart } from '@/features/connection/useLiveState'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { usePostFirstPaint } from '@/features/shell/stack/usePostFirstPaint'
import { isRunUnread, type TaskSnapshot, unreadRunCount } from '@/tarn/live/tasks'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { useAppActive } from '@/ui/activity/appActive'

const unreadCountOf = memoizePerObject(unreadRunCount)
const unreadRunsOf = memoizePerObject(({ runs }: TaskSnapshot) => runs.filter(isRunUnread))

/** The home shows it: neither its first frame nor a chat that is opened then waits for a computer's whole past. */
export function useUnreadTaskRunCount(): number {
  const isPainted = usePostFirstPaint()
  return useLiveStatePart(
    isPainted ? 'tasks' : null,
    state => (state ? unreadCountOf(state) : 0),
    'subscribeAfterLists',
  )
}

/**
 * What a task did is seen in its chat, however the user came there: once a turn is on display that ended after the run
 * began. Only a list that is there is looked through: a chat that is opened first waits for no computer's past.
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
  const seenRunIds = useLiveStatePart(
    isVisible ? 'tasks' : null,
    state => (state ? unreadRunsOf(state).filter(isSeen) : []).map(({ id }) => id).join(' '),
    'listen',
  )
  // Whoever then marks one as new at the computer wants it to stay so.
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

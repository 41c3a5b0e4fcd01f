// Which runs of scheduled tasks ended without the user having looked.
import type { AutomationRun } from '@tarn/shared/automations/task'
import { useEffect, useRef, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useFollowedPart } from '@/features/connection/useFollowed'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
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
 * What a task did is seen in its chat, however the user came there: once a turn is on display that ended after the run
 * began. Only a list that is there is looked through: a chat that is opened first waits for no computer's past.
 */
export function useSeesRuns(conversationId: string, chatId: string | undefined, isShown: boolean): void {
  const { command } = useConnection()
  const inSight = useAppActive() && isShown
  const workspace = useWorkspaceStore()
  const readUntil = () => workspace.turns(conversationId).turns.at(-1)?.completedAt ?? 0
  const until = useSyncExternalStore(workspace.subscribe, readUntil, readUntil)
  const isSeen = ({ threadId, startedAt, createdAt }: AutomationRun) =>
    threadId === chatId && Date.parse(startedAt ?? createdAt) <= until
  const seen = useFollowedPart(
    inSight ? 'tasks' : null,
    state => (state ? unreadOf(state).filter(isSeen) : []).map(({ id }) => id).join(' '),
    'listen',
  )
  // Whoever then marks one as new at the computer wants it to stay so.
  const marked = useRef(new Set<string>())
  useEffect(() => {
    for (const runId of seen.split(' ')) {
      if (!runId || marked.current.has(runId)) continue
      marked.current.add(runId)
      command('automations.markRunRead', { runId, unread: false }).catch(() => marked.current.delete(runId))
    }
  }, [seen, command])
}

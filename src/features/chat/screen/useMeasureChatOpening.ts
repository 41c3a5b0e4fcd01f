// How a chat opens, measured in test builds from the first drawing of its screen on.
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { markOpen, setOpenProbeCached, startOpenProbe } from '@/ui/perf/chatOpenTimeProbe'

/** The screen's first hook: what the others do belongs to the opening. */
export function useMeasureChatOpening(sessionId: string): void {
  const workspace = useWorkspaceStore()
  const opened = useRef<string>(undefined)
  if (opened.current !== sessionId) {
    opened.current = sessionId
    startOpenProbe(sessionId)
    setOpenProbeCached(sessionId, workspace.turns(sessionId).turns.length > 0)
  }
  useLayoutEffect(() => {
    if (sessionId) markOpen('chat-layout')
  }, [sessionId])
  useEffect(() => {
    if (sessionId) markOpen('chat-effect')
  }, [sessionId])
}

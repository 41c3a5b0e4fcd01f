// Measures how fast a chat opens, starting with the first render of its screen. Only in test builds.
import { useEffect, useLayoutEffect, useRef } from 'react'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { markOpen, setOpenProbeCached, startOpenProbe } from '@/ui/perf/chatOpenTimingProbe'

/** Call this before all other hooks of the screen, so that their time is included. */
export function useMeasureChatOpening(sessionId: string): void {
  const workspace = useWorkspaceStore()
  const measuredSessionId = useRef<string>(undefined)
  if (measuredSessionId.current !== sessionId) {
    measuredSessionId.current = sessionId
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

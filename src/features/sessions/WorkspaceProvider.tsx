// Provides the workspace of the paired computer to the screens. The app shell mounts a new provider for each pairing.
import { type ReactNode, useEffect, useState } from 'react'
import { isListScrolling, onScrollIdle } from '@/ui/activity/scrollActivity'
import { connectionDependencies, turnCache } from '../connection/connectionDependencies'
import { syncStoredEmergencyStopTime } from '../connection/storedEmergencyStopTime'
import { useConnectionStore } from '../connection/useConnection'
import { outgoingMessageManager } from './outgoingMessages'
import type { WorkspaceDependencies } from './sharedWorkspaceServices'
import { WorkspaceContext } from './useWorkspace'
import { WorkspaceStore } from './workspaceStore'

const { clock, app, newId, computerAdapters } = connectionDependencies

const workspaceDependencies: WorkspaceDependencies = {
  clock,
  app,
  newId,
  outgoing: outgoingMessageManager,
  turnCache,
  scroll: { isListScrolling, onScrollIdle },
  openWatch: (pairing, conversationId, turnRange) =>
    computerAdapters.adapterFor(pairing).openWatch(conversationId, turnRange),
  runSettingsOf: pairing => computerAdapters.adapterFor(pairing).runSettings,
}

interface WorkspaceProviderProps {
  children: ReactNode
  dependencies?: WorkspaceDependencies
}

export function WorkspaceProvider({
  children,
  dependencies = workspaceDependencies,
}: WorkspaceProviderProps) {
  const connection = useConnectionStore()
  const [workspace] = useState(() => new WorkspaceStore(connection, dependencies))
  useEffect(() => {
    const stopFollowing = syncStoredEmergencyStopTime(connection.value().computer?.id ?? '')
    const stop = workspace.start()
    return () => {
      stopFollowing()
      stop()
    }
  }, [workspace, connection])
  return <WorkspaceContext value={workspace}>{children}</WorkspaceContext>
}

// Provides the workspace of the paired computer to the screens. The app shell mounts a new provider for each pairing.
import { type ReactNode, useEffect, useState } from 'react'
import { isListScrolling, onScrollIdle } from '@/ui/activity/scrollActivity'
import { phoneServices, turnCache } from '../connection/phoneServices'
import { syncEmergencyStopTime } from '../connection/storedEmergencyStopTime'
import { useConnectionStore } from '../connection/useConnection'
import { outgoingContent } from './outgoing'
import { WorkspaceContext } from './useWorkspace'
import type { WorkspaceServices } from './workspaceCore'
import { WorkspaceStore } from './workspaceStore'

const { clock, app, newId, adapters } = phoneServices

const workspaceServices: WorkspaceServices = {
  clock,
  app,
  newId,
  outgoing: outgoingContent,
  turnCache,
  scroll: { isListScrolling, onScrollIdle },
  openWatch: (pairing, conversationId, window) =>
    adapters.adapterFor(pairing).openWatch(conversationId, window),
}

interface Props {
  children: ReactNode
  phone?: WorkspaceServices
}

export function WorkspaceProvider({ children, phone = workspaceServices }: Props) {
  const connection = useConnectionStore()
  const [workspace] = useState(() => new WorkspaceStore(connection, phone))
  useEffect(() => {
    const stopFollowing = syncEmergencyStopTime(connection.value().computer?.id ?? '')
    const stop = workspace.start()
    return () => {
      stopFollowing()
      stop()
    }
  }, [workspace, connection])
  return <WorkspaceContext value={workspace}>{children}</WorkspaceContext>
}

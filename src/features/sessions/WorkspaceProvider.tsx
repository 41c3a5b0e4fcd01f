// Gives the screens the workspace of the paired computer. The shell mounts a new one for each pairing.
import { type ReactNode, useEffect, useState } from 'react'
import { isListScrolling, onScrollIdle } from '@/ui/activity/scrollActivity'
import { followKeptEmergencyStop } from '../connection/keptEmergencyStop'
import { thisPhone, turnCache } from '../connection/thisPhone'
import { useConnectionSource } from '../connection/useConnection'
import { outgoing } from './outgoing'
import { WorkspaceContext } from './useWorkspace'
import type { WorkspaceFacilities } from './workspaceCore'
import { WorkspaceStore } from './workspaceStore'

const { clock, app, newId, adapters } = thisPhone

const ofThisPhone: WorkspaceFacilities = {
  clock,
  app,
  newId,
  outgoing,
  turnCache,
  scroll: { isListScrolling, onScrollIdle },
  openWatch: (pairing, conversationId, window) =>
    adapters.adapterFor(pairing).openWatch(conversationId, window),
}

interface Props {
  children: ReactNode
  phone?: WorkspaceFacilities
}

export function WorkspaceProvider({ children, phone = ofThisPhone }: Props) {
  const connection = useConnectionSource()
  const [workspace] = useState(() => new WorkspaceStore(connection, phone))
  useEffect(() => {
    const unfollow = followKeptEmergencyStop(connection.value().computer?.id ?? '')
    const stop = workspace.start()
    return () => {
      unfollow()
      stop()
    }
  }, [workspace, connection])
  return <WorkspaceContext value={workspace}>{children}</WorkspaceContext>
}

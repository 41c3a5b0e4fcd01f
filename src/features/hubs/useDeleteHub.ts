// Deletes a hub with its coordinator's chat, including the draft and unsent messages there. The chats of its workers
// stay in their repositories.
import { refreshIfRefusedAndRethrow } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import type { Hub } from '@/tarn/hubs/hubProjects'

export function useDeleteHub() {
  const { command } = useConnection()
  return async (
    hub: Pick<Hub, 'id' | 'coordinatorThreadId' | 'saidAt'>,
    confirmName: string,
    /** Reloads the hub. Called if the computer refuses the request, because the hub may have changed there. */
    refresh: () => Promise<unknown>,
  ) => {
    const { id: hubId, coordinatorThreadId } = hub
    const chats = coordinatorThreadId ? [coordinatorThreadId] : []
    const work = () => command('projectHubs.delete', { hubId, confirmName, seen: hub })
    await outgoingMessageManager
      .whileDeleting(chats, work)
      .catch(failure => refreshIfRefusedAndRethrow(failure, refresh))
  }
}

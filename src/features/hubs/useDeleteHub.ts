// Deletes a hub with its coordinator's chat, and what was written there. Its workers' chats stay in their repositories.
import { useConnection } from '@/features/connection/useConnection'
import { outgoing } from '@/features/sessions/outgoing'
import type { Hub } from '@/tarn/hubs/hubs'

export function useDeleteHub() {
  const { command } = useConnection()
  return async (
    { id: hubId, coordinatorThreadId }: Pick<Hub, 'id' | 'coordinatorThreadId'>,
    name: string,
  ) => {
    const chats = coordinatorThreadId ? [coordinatorThreadId] : []
    await outgoing.whileDeleting(chats, () => command('projectHubs.delete', { hubId, confirmName: name }))
  }
}

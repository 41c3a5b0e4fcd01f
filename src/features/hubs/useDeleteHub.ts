// Deletes a hub with its coordinator's chat, and what was written there. Its workers' chats stay in their repositories.
import { useConnection } from '@/features/connection/useConnection'
import { outgoing } from '@/features/sessions/outgoing'

export function useDeleteHub(): (hubId: string, confirmName: string) => Promise<void> {
  const { command, catalog } = useConnection()
  return async (hubId, confirmName) => {
    const chats = (catalog.hubChats ?? [])
      .filter(chat => chat.own && chat.hubId === hubId)
      .map(({ id }) => id)
    await outgoing.whileDeleting(chats, () => command('projectHubs.delete', { hubId, confirmName }))
  }
}

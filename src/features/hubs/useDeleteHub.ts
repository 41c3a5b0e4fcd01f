// Deletes a hub with its coordinator's chat, including the draft and unsent messages there. The chats of its workers
// stay in their repositories.
import { refreshIfRefusedAndRethrow } from '@/features/connection/reportRefusal'
import { useConnection } from '@/features/connection/useConnection'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { withStraightQuotes } from '@/i18n/normalizeForSearch'
import type { Hub } from '@/tarn/hubs/hubProjects'

/**
 * Whether the user has typed the name of the hub, to confirm that it may be deleted. Phones insert curly quotation marks
 * while the user types, so their kind doesn't matter.
 */
export const isHubNameTyped = (typedName: string, hubName: string): boolean =>
  withStraightQuotes(typedName.trim()) === withStraightQuotes(hubName.trim())

export function useDeleteHub() {
  const { command } = useConnection()
  return async (
    hub: Pick<Hub, 'id' | 'name' | 'coordinatorThreadId' | 'saidAt'>,
    /** Reloads the hub. Called if the computer refuses the request, because the hub may have changed there. */
    refresh: () => Promise<unknown>,
  ) => {
    const { id: hubId, name: confirmName, coordinatorThreadId } = hub
    const chats = coordinatorThreadId ? [coordinatorThreadId] : []
    const work = () => command('projectHubs.delete', { hubId, confirmName, seen: hub })
    await outgoingMessageManager
      .whileDeleting(chats, work)
      .catch(failure => refreshIfRefusedAndRethrow(failure, refresh))
  }
}

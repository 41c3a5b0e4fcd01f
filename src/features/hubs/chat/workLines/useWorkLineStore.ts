// Keeps the work lines of a hub's open chat current.
import { useEffect, useMemo } from 'react'
import { adapterFor } from '@/features/connection/phoneServices'
import { useConnection } from '@/features/connection/useConnection'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { cachePerHub } from '../../cachePerHub'
import type { UseHubResult } from '../../useHub'
import { HubWorkLineStore } from './hubWorkLineStore'

const workLineStoreOf = cachePerHub(
  (_, command, hubId) =>
    new HubWorkLineStore(
      async chatId => (await command('projectHubs.workLines', { hubId, chatId })).byMessage,
    ),
)

/** `chatId` is the hub's own chat. */
export function useWorkLineStore(
  hubId: string,
  chatId: string,
  onHubChange: UseHubResult['onHubChange'],
): HubWorkLineStore | null {
  const { pairing, connected, command } = useConnection()
  const store = useMemo(
    () => pairing && workLineStoreOf(adapterFor(pairing), command, hubId),
    [pairing, command, hubId],
  )
  const turnCount = useConversationTurns(chatId).turns.length
  const { busy } = useConversation(chatId, false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn that begins or ends may come before the hub's news
  useEffect(() => {
    if (connected) void store?.refresh(chatId)
  }, [store, connected, chatId, turnCount, busy])
  useEffect(() => {
    if (connected && store) return onHubChange(() => void store.refresh(chatId))
  }, [store, connected, chatId, onHubChange])
  return store
}

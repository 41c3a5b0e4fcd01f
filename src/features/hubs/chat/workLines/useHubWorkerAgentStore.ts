// Keeps the workers that are listed below each user message up to date while a hub's chat is open.
import { useEffect, useMemo } from 'react'
import { adapterFor } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { cachePerHub } from '../../cachePerHub'
import type { UseHubResult } from '../../useHub'
import { HubWorkerAgentStore } from './hubWorkerAgentStore'

const hubWorkerAgentStoreOf = cachePerHub(
  ({ live }, command, hubId) =>
    new HubWorkerAgentStore(
      async chatId => (await command('projectHubs.workLines', { hubId, chatId })).byMessage,
      id => live.threads.get(id),
    ),
)

/** `chatId` is the chat with the hub's coordinator. */
export function useHubWorkerAgentStore(
  hubId: string,
  chatId: string,
  onHubChange: UseHubResult['onHubChange'],
): HubWorkerAgentStore | null {
  const { pairing, connected, command } = useConnection()
  const store = useMemo(
    () => pairing && hubWorkerAgentStoreOf(adapterFor(pairing), command, hubId),
    [pairing, command, hubId],
  )
  const turnCount = useConversationTurns(chatId).turns.length
  const { busy } = useConversation(chatId, false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: `turnCount` and `busy` are triggers: a turn can start or end before the hub reports a change
  useEffect(() => {
    if (connected) void store?.refresh(chatId)
  }, [store, connected, chatId, turnCount, busy])
  useEffect(() => {
    if (connected && store) return onHubChange(() => void store.refresh(chatId))
  }, [store, connected, chatId, onHubChange])
  useEffect(() => {
    if (connected && store && pairing)
      return adapterFor(pairing).live.onShell(() => store.refreshIfWorkerChatsChanged(chatId))
  }, [store, connected, chatId, pairing])
  return store
}

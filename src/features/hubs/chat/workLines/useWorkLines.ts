// Keeps the work lines of a hub's open chat current.
import { useEffect, useMemo } from 'react'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useConversation, useConversationTurns } from '@/features/sessions/useConversation'
import { perHub } from '../../perHub'
import type { Hub } from '../../useHub'
import { KnownLines } from './knownLines'

const linesOf = perHub(
  (_, command, hubId) =>
    new KnownLines(async chatId => (await command('projectHubs.workLines', { hubId, chatId })).byMessage),
)

/** `chatId` is the hub's own chat. */
export function useWorkLines(hubId: string, chatId: string, onNews: Hub['onNews']): KnownLines | null {
  const { pairing, connected, command } = useConnection()
  const lines = useMemo(
    () => pairing && linesOf(adapterFor(pairing), command, hubId),
    [pairing, command, hubId],
  )
  const turnCount = useConversationTurns(chatId).turns.length
  const { busy } = useConversation(chatId, false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn that begins or ends may come before the hub's news
  useEffect(() => {
    if (connected) void lines?.refresh(chatId)
  }, [lines, connected, chatId, turnCount, busy])
  useEffect(() => {
    if (connected && lines) return onNews(() => void lines.refresh(chatId))
  }, [lines, connected, chatId, onNews])
  return lines
}

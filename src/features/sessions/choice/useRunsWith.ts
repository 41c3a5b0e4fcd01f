// What a chat runs with, as the computer tells it now, with what was chosen here and is still on its way. Before the
// computer has told anything of it, as the lists have it: they also tell of chats that wait to begin.
import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import type { SessionSummary } from '@/tarn/adapter/records'
import type { ChatSettings, RunsWith } from '@/tarn/adapter/runsWith'
import type { Pairing } from '@/tarn/pairing/records'
import { useOpenChat } from '../useWorkspace'

/** What isn't known is absent. It must never pass for the most careful there is. */
export type KnownSettings = Partial<ChatSettings>

const NOTHING: KnownSettings = {}
const never = () => () => {}

export function useRunsWith(chatId: string | null | undefined): KnownSettings {
  const { pairing } = useConnection()
  const owner = useMemo(() => (chatId && pairing ? runsWithOf(pairing) : null), [pairing, chatId])
  const subscribe = useCallback(
    (listener: () => void) => (owner && chatId ? owner.follow(chatId, listener) : never()),
    [owner, chatId],
  )
  const read = () => (owner && chatId ? owner.of(chatId) : null)
  const told = useSyncExternalStore(subscribe, read, read)
  const readLess = () => JSON.stringify((!told && chatId && owner?.keptFor(chatId)) || {})
  const less = useSyncExternalStore(subscribe, readLess, readLess)
  const row = useOpenChat(chatId)
  return useMemo(() => {
    if (!chatId) return NOTHING
    return told ?? { ...settingsOfRow(row), ...JSON.parse(less) }
  }, [chatId, told, row, less])
}

/** Null when the phone has just left this computer. */
function runsWithOf(pairing: Pairing): RunsWith | null {
  try {
    return adapterFor(pairing).runsWith
  } catch {
    return null
  }
}

function settingsOfRow(row: SessionSummary | undefined): KnownSettings {
  if (!row) return NOTHING
  const { harness, model, modelName = model, modelSettings, providerAccountId, runtimeMode } = row
  return {
    harness,
    model,
    modelName,
    ...(modelSettings && { modelSettings }),
    accounts: new Map([[harness, providerAccountId]]),
    ...(runtimeMode && { runtimeMode }),
    plansFirst: row.plansFirst === true,
  }
}

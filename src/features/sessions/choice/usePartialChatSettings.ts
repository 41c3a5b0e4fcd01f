// What a chat runs with, as the computer tells it now, with what was chosen here and is still on its way. Before the
// computer has told anything of it, as the lists have it: they also tell of chats that wait to begin.
import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/phoneServices'
import { useConnection } from '@/features/connection/useConnection'
import type { ChatRunSettings, ChatSettings } from '@/tarn/adapter/chatRunSettings'
import type { SessionSummary } from '@/tarn/adapter/records'
import type { Pairing } from '@/tarn/pairing/records'
import { useChatSummary } from '../useWorkspace'

/** What isn't known is absent. It must never pass for the most careful there is. */
export type KnownChatSettings = Partial<ChatSettings>

const NOTHING: KnownChatSettings = {}
const never = () => () => {}

export function useKnownChatSettings(chatId: string | null | undefined): KnownChatSettings {
  const { pairing } = useConnection()
  const runsWith = useMemo(() => (chatId && pairing ? runsWithOf(pairing) : null), [pairing, chatId])
  const subscribe = useCallback(
    (listener: () => void) => (runsWith && chatId ? runsWith.subscribe(chatId, listener) : never()),
    [runsWith, chatId],
  )
  const read = () => (runsWith && chatId ? runsWith.settingsOf(chatId) : null)
  const reported = useSyncExternalStore(subscribe, read, read)
  const readRestrictions = () =>
    JSON.stringify((!reported && chatId && runsWith?.pendingRestrictions(chatId)) || {})
  const restrictions = useSyncExternalStore(subscribe, readRestrictions, readRestrictions)
  const row = useChatSummary(chatId)
  return useMemo(() => {
    if (!chatId) return NOTHING
    return reported ?? { ...settingsFromRow(row), ...JSON.parse(restrictions) }
  }, [chatId, reported, row, restrictions])
}

/** Null when the phone has just left this computer. */
function runsWithOf(pairing: Pairing): ChatRunSettings | null {
  try {
    return adapterFor(pairing).runSettings
  } catch {
    return null
  }
}

function settingsFromRow(row: SessionSummary | undefined): KnownChatSettings {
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

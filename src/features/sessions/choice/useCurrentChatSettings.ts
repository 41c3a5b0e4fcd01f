// The settings a chat runs with, such as model and access. They come from the computer, with this phone's unconfirmed
// changes, or else from the chat's row in the lists.
import { useCallback, useMemo, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import type { ChatRunSettings, ChatRunSettingsStore } from '@/tarn/adapter/chatRunSettings'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { useChatSummary } from '../useWorkspace'

/**
 * Unknown settings are missing. Don't show a missing access mode as the most restrictive one, because the agent may be
 * allowed to do more.
 */
export type PartialChatSettings = Partial<ChatRunSettings>

const NOTHING: PartialChatSettings = {}
const subscribeToNothing = () => () => {}

export function useCurrentChatSettings(chatId: string | null | undefined): PartialChatSettings {
  const { pairing } = useConnection()
  const runSettings = useMemo(() => (chatId && pairing ? runSettingsOf(pairing) : null), [pairing, chatId])
  const subscribe = useCallback(
    (listener: () => void) =>
      runSettings && chatId ? runSettings.subscribe(chatId, listener) : subscribeToNothing(),
    [runSettings, chatId],
  )
  const readSettings = () => (runSettings && chatId ? runSettings.settingsOf(chatId) : null)
  const reported = useSyncExternalStore(subscribe, readSettings, readSettings)
  // As a text, because `useSyncExternalStore` would take a new object for a change.
  const readRestrictions = () =>
    JSON.stringify((!reported && chatId && runSettings?.pendingAccessRestrictions(chatId)) || {})
  const restrictions = useSyncExternalStore(subscribe, readRestrictions, readRestrictions)
  const row = useChatSummary(chatId)
  return useMemo(() => {
    if (!chatId) return NOTHING
    return reported ?? { ...settingsFromRow(row), ...JSON.parse(restrictions) }
  }, [chatId, reported, row, restrictions])
}

/** Null if the phone has just been unpaired from this computer. */
function runSettingsOf(pairing: Pairing): ChatRunSettingsStore | null {
  try {
    return adapterFor(pairing).runSettings
  } catch {
    return null
  }
}

function settingsFromRow(row: SessionSummary | undefined): PartialChatSettings {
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

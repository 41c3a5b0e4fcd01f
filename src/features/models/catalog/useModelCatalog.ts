// The model catalog of a project or chat: at once from what this phone has seen, then fresh from the computer.

import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/phoneServices'
import { useConnection, useConnectionStore } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import {
  tarnbotConversationId,
  useWorkspaceSelector,
  type WorkspaceListsAndOperations,
} from '@/features/sessions/useWorkspace'
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import { store } from '@/platform/store'
import type { ModelCache } from '@/tarn/models/modelCache'
import type { CurrentModelSelection, ModelCatalog } from '@/tarn/models/modelCatalog'
import type { Pairing } from '@/tarn/pairing/records'
import { ModelCatalogCache } from './modelCatalogCache'

/** So long a chat that opens with a known catalog waits before it asks for a fresh one. */
export const CHAT_CATALOG_REFRESH_DEFER_MS = 500

const catalogCache = new ModelCatalogCache(store)

export const clearModelCatalogCache = (options?: { keepDisk?: boolean }) => catalogCache.clear(options)

/** What a computer answered last, for whichever project or chat. */
export const latestModelCatalogOf = (computerFingerprint: string | undefined) =>
  catalogCache.latestCatalogOf(computerFingerprint)

/** The same for lists that only draw logos. */
export function useLatestModelCatalog(): ModelCatalog | null {
  const { subscribe, value } = useConnectionStore()
  const readId = () => value().computer?.id
  const fingerprint = useSyncExternalStore(subscribe, readId, readId)
  const read = () => catalogCache.latestCatalogOf(fingerprint)
  return useSyncExternalStore(catalogCache.subscribe, read, read)
}

interface ModelCatalogResult {
  catalog: ModelCatalog | null
  /** The last refresh failed; what was known is still shown. */
  error: string | null
  refresh: () => void
}

interface ModelCatalogOptions {
  /** Delays the first refresh while there is something to show. */
  deferRefreshMs?: number
}

/** Without a project nothing is read or asked for. */
export function useModelCatalog(
  projectId?: string | null,
  chatId?: string | null,
  { deferRefreshMs = 0 }: ModelCatalogOptions = {},
): ModelCatalogResult {
  const { pairing, computer } = useConnection()
  const listModels = useWorkspaceSelector(workspace => workspace.listModels)
  const fingerprint = computer?.id
  const view = useMemo(
    () => (projectId ? { fingerprint, projectId, chatId } : null),
    [fingerprint, projectId, chatId],
  )
  const read = () => (view && catalogCache.catalogFor(view)) ?? null
  const received = useSyncExternalStore(catalogCache.subscribe, read, read)
  const cached = useCachedCatalog(
    view && !received ? catalogCache.latestCatalogOf(fingerprint) : null,
    projectId,
    chatId,
  )

  const [failure, setFailure] = useState<{ view: object; message: string } | null>(null)
  const [retries, setRetries] = useState(0)
  const refresh = () => {
    setFailure(null)
    setRetries(retries + 1)
  }
  useRetryOnReconnect(failure !== null, refresh)
  const revision = useModelsRevision(pairing) + retries
  const [firstRevision] = useState(revision)
  useEffect(() => {
    if (!view) return
    let isCurrent = true
    const request = () =>
      catalogCache
        .refresh(view, revision, () => listModels(view.projectId, view.chatId ?? undefined))
        .then(
          () => null,
          failure => detailedFailure(failure),
        )
        .then(message => {
          if (isCurrent) setFailure(message === null ? null : { view, message })
        })
    const hasCopy = catalogCache.catalogFor(view) ?? catalogCache.latestCatalogOf(view.fingerprint)
    const delay = hasCopy && revision === firstRevision ? deferRefreshMs : 0
    const timer = delay > 0 ? setTimeout(request, delay) : void request()
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, [view, revision, firstRevision, listModels, deferRefreshMs])

  const error = view && failure?.view === view ? failure.message : null
  return { catalog: received ?? cached, error, refresh }
}

/** The computer's last catalog with the choice of this chat or project laid over it. */
function useCachedCatalog(
  last: ModelCatalog | null,
  projectId?: string | null,
  chatId?: string | null,
): ModelCatalog | null {
  const chatIn = ({ sessions }: WorkspaceListsAndOperations) =>
    chatId ? sessions.find(({ id }) => id === chatId) : undefined
  const projectIn = ({ routeProjects }: WorkspaceListsAndOperations) =>
    routeProjects.find(({ id }) => id === projectId)
  const tarnbotIn = ({ allTarnbots }: WorkspaceListsAndOperations) =>
    chatId ? allTarnbots.find(({ id }) => tarnbotConversationId(id) === chatId) : undefined
  // Lists know a Tarnbot's model by its name alone.
  const modelOfTarnbot = (now: WorkspaceListsAndOperations) => {
    const { model } = tarnbotIn(now) ?? {}
    return last?.models.find(({ name }) => name === model)?.id ?? model
  }
  const harness = useWorkspaceSelector(
    now => chatIn(now)?.harness ?? tarnbotIn(now)?.harness ?? projectIn(now)?.defaultHarness,
  )
  const model = useWorkspaceSelector(
    now => chatIn(now)?.model ?? modelOfTarnbot(now) ?? projectIn(now)?.defaultModel,
  )
  const runtimeMode = useWorkspaceSelector(now => chatIn(now)?.runtimeMode)
  // Everything that a picker works out hangs on this object.
  return useMemo(
    () => last && withCurrent(last, { harness, model, runtimeMode }),
    [last, harness, model, runtimeMode],
  )
}

type Choice = Partial<Pick<CurrentModelSelection, 'harness' | 'model' | 'runtimeMode'>>

/** Accounts, plan and settings are those of whichever chat was read last: sent back, they would be this one's. */
function withCurrent({ selectedAccounts: _, told: __, ...last }: ModelCatalog, choice: Choice): ModelCatalog {
  const { current } = last
  const { harness = current.harness, model = current.model, runtimeMode = current.runtimeMode } = choice
  const isSameModel = harness === current.harness && model === current.model
  const modelSettings = isSameModel ? current.modelSettings : {}
  return { ...last, current: { harness, model, modelSettings, runtimeMode, interactionMode: 'default' } }
}

/** The model lists of the computer; null once the phone has left it. */
export function modelCacheOf(pairing: Pairing | null): ModelCache | null {
  try {
    return pairing && adapterFor(pairing).models
  } catch {
    return null
  }
}

const never = () => () => {}
const none = () => 0

function useModelsRevision(pairing: Pairing | null): number {
  const models = modelCacheOf(pairing)
  const revision = models?.revision ?? none
  return useSyncExternalStore(models?.onModelsChanged ?? never, revision, revision)
}

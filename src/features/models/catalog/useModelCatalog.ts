// The model catalog of a project or chat. Returns a cached catalog immediately, then the current one from the computer.

import { useMemo, useRef, useState, useSyncExternalStore } from 'react'
import { adapterFor } from '@/features/connection/connectionDependencies'
import { useConnection, useConnectionStore } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import {
  type PairedWorkspace,
  tarnbotConversationId,
  useWorkspaceSelector,
} from '@/features/sessions/useWorkspace'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import { appKeyValueStore } from '@/platform/store'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import type { CurrentModelSelection, ModelCatalog } from '@/tarn/models/modelCatalog'
import type { ProviderModelCache } from '@/tarn/models/providerModelCache'
import type { Pairing } from '@/tarn/pairing/pairedComputerRecords'
import { useWhileVisible } from '@/ui/activity/useWhileVisible'
import { ModelCatalogCache } from './modelCatalogCache'

/** Delay before a chat that already has a cached catalog requests the current one. */
export const CHAT_CATALOG_REFRESH_DEFER_MS = 500

const catalogCache = new ModelCatalogCache(appKeyValueStore)

export const clearModelCatalogCache = (options?: { keepDisk?: boolean }) => catalogCache.clear(options)

/** The latest catalog of a computer, regardless of the project and chat. */
export const latestModelCatalogOf = (computerFingerprint: string | undefined) =>
  catalogCache.latestCatalogOf(computerFingerprint)

/** The latest catalog of the paired computer, for views that only need names and logos. */
export function useLatestModelCatalog(): ModelCatalog | null {
  const { subscribe, value } = useConnectionStore()
  const readId = () => value().computer?.id
  const fingerprint = useSyncExternalStore(subscribe, readId, readId)
  const read = () => catalogCache.latestCatalogOf(fingerprint)
  return useSyncExternalStore(catalogCache.subscribe, read, read)
}

interface ModelCatalogResult {
  catalog: ModelCatalog | null
  /** Why the last refresh failed. The previous catalog is still returned. */
  error: string | null
  refresh: () => void
}

interface ModelCatalogOptions {
  /** Delays the first refresh if a cached catalog is available. */
  deferRefreshMs?: number
}

/** Returns the model catalog of a project or chat. Without a project, nothing is read or requested. */
export function useModelCatalog(
  projectId?: string | null,
  chatId?: string | null,
  { deferRefreshMs = 0 }: ModelCatalogOptions = {},
): ModelCatalogResult {
  const { pairing, computer } = useConnection()
  const listModels = useWorkspaceSelector(workspace => workspace.listModels)
  const fingerprint = computer?.id
  const scope = useMemo(
    () => (projectId ? { fingerprint, projectId, chatId } : null),
    [fingerprint, projectId, chatId],
  )
  const read = () => (scope && catalogCache.catalogFor(scope)) ?? null
  const received = useSyncExternalStore(catalogCache.subscribe, read, read)
  const cached = useCachedCatalog(
    scope && !received ? catalogCache.latestCatalogOf(fingerprint) : null,
    projectId,
    chatId,
  )

  const [failure, setFailure] = useState<{ scope: object; message: string } | null>(null)
  const [refreshCount, setRefreshCount] = useState(0)
  const refresh = () => {
    setFailure(null)
    setRefreshCount(refreshCount + 1)
  }
  useRetryOnReconnect(failure !== null, refresh)
  const revision = useModelsRevision(pairing) + refreshCount
  const newChatModels = useNewChatModelsKey(projectId, chatId)
  const requestedScope = useRef<object | null>(null)
  // Pages stay mounted while others are open, so request the catalog each time the page becomes visible. This is cheap,
  // because the lists of models are cached.
  useWhileVisible(() => {
    if (!scope) return () => {}
    let isCurrent = true
    const request = () =>
      catalogCache
        .refresh(scope, revision, () => listModels(scope.projectId, scope.chatId ?? undefined))
        .then(
          () => null,
          failure => detailedFailure(failure),
        )
        .then(message => {
          if (isCurrent) setFailure(message === null ? null : { scope, message })
        })
    const hasCopy = catalogCache.catalogFor(scope) ?? catalogCache.latestCatalogOf(scope.fingerprint)
    const delay = hasCopy && requestedScope.current !== scope ? deferRefreshMs : 0
    requestedScope.current = scope
    const timer = delay > 0 ? setTimeout(request, delay) : void request()
    return () => {
      isCurrent = false
      clearTimeout(timer)
    }
  }, scope && [fingerprint, projectId, chatId, revision, newChatModels].join('\n'))

  const error = scope && failure?.scope === scope ? failure.message : null
  return { catalog: received ?? cached, error, refresh }
}

/**
 * Returns a text that changes when new chats may get another model or account: when the project's default changes, when
 * a chat is added, or when the model or account of a chat changes. The order of the chats doesn't matter. Otherwise,
 * the model on the home page would switch back and forth while several agents work.
 */
function useNewChatModelsKey(projectId?: string | null, chatId?: string | null): string {
  const ofProject = useWorkspaceSelector(({ routeProjects }) => {
    const project = routeProjects.find(({ id }) => id === projectId)
    const { defaultHarness, defaultModel, defaultModelSettings, defaultAccountId } = project ?? {}
    return JSON.stringify([defaultHarness, defaultModel, defaultModelSettings, defaultAccountId])
  })
  const ofChats = useWorkspaceSelector(({ sessions }) => (chatId ? '' : chatModelsKey(sessions)))
  return chatId ? '' : `${ofProject}\n${ofChats}`
}

const chatModelsKey = memoizePerObject((sessions: readonly SessionSummary[]) =>
  sessions.map(chatModelKey).sort().join('\n'),
)
const chatModelKey = memoizePerObject(
  ({ id, harness, model, modelSettings, providerAccountId }: SessionSummary) =>
    JSON.stringify([id, harness, model, modelSettings, providerAccountId]),
)

/** The computer's latest catalog, with the model and access mode of this chat, or the model of the next new chat. */
function useCachedCatalog(
  last: ModelCatalog | null,
  projectId?: string | null,
  chatId?: string | null,
): ModelCatalog | null {
  const chatIn = ({ sessions }: PairedWorkspace) =>
    chatId ? sessions.find(({ id }) => id === chatId) : undefined
  const projectIn = ({ routeProjects }: PairedWorkspace) => routeProjects.find(({ id }) => id === projectId)
  const tarnbotIn = ({ allTarnbots }: PairedWorkspace) =>
    chatId ? allTarnbots.find(({ id }) => tarnbotConversationId(id) === chatId) : undefined
  // The workspace lists contain only the name of a Tarnbot's model, so look up its id in the catalog.
  const modelOfTarnbot = (workspace: PairedWorkspace) => {
    const { model, harness: agent } = tarnbotIn(workspace) ?? {}
    return last?.models.find(({ name, harness }) => name === model && harness === agent)?.id ?? model
  }
  const harness = useWorkspaceSelector(
    workspace =>
      chatIn(workspace)?.harness ?? tarnbotIn(workspace)?.harness ?? projectIn(workspace)?.defaultHarness,
  )
  const model = useWorkspaceSelector(
    workspace => chatIn(workspace)?.model ?? modelOfTarnbot(workspace) ?? projectIn(workspace)?.defaultModel,
  )
  const runtimeMode = useWorkspaceSelector(workspace => chatIn(workspace)?.runtimeMode)
  // Selected as text, which stays equal until one of its values changes.
  const newChatModel = useWorkspaceSelector(workspace =>
    last && !chatId ? JSON.stringify(newChatModelIn(workspace, last, projectId)) : undefined,
  )
  // Return the same object until one of its values changes. Each new object makes the model picker compute everything
  // again.
  return useMemo(
    () =>
      last && withCurrent(last, newChatModel ? JSON.parse(newChatModel) : { harness, model, runtimeMode }),
    [last, newChatModel, harness, model, runtimeMode],
  )
}

/**
 * Returns the model that the computer would choose for a new chat: the project's default, or else the model of the
 * latest chat in the project, or else of the latest chat. Skips agents that can't be used. Empty if nothing is left.
 */
function newChatModelIn(
  { routeProjects, sessions }: PairedWorkspace,
  { harnesses, accounts = [] }: ModelCatalog,
  projectId?: string | null,
): Choice {
  // An agent that the computer was still checking has accounts, but isn't in `harnesses` yet.
  const isOffered = (harness?: string) =>
    harnesses.some(({ id }) => id === harness) || accounts.some(({ provider }) => provider === harness)
  const project = routeProjects.find(({ id }) => id === projectId)
  if (project && isOffered(project.defaultHarness)) {
    const { defaultHarness, defaultModel, defaultModelSettings = {} } = project
    return { harness: defaultHarness, model: defaultModel, modelSettings: defaultModelSettings }
  }
  const newestFirst = sessions
    .filter(({ harness }) => isOffered(harness))
    .sort((one, other) => other.updatedAt - one.updatedAt)
  const latest = newestFirst.find(chat => chat.projectId === projectId) ?? newestFirst[0]
  if (!latest) return {}
  return { harness: latest.harness, model: latest.model, modelSettings: latest.modelSettings ?? {} }
}

type Choice = Partial<Pick<CurrentModelSelection, 'harness' | 'model' | 'modelSettings' | 'runtimeMode'>>

/**
 * Returns the catalog with the model and access mode in `choice`. Removes the selected accounts, the plan mode and the
 * settings of other models, because they belong to the chat for which the catalog was loaded. Without `told`, the model
 * lists of all accounts count as possibly out of date.
 */
function withCurrent({ selectedAccounts: _, told: __, ...last }: ModelCatalog, choice: Choice): ModelCatalog {
  const { current } = last
  const { harness = current.harness, model = current.model, runtimeMode = current.runtimeMode } = choice
  const isSameModel = harness === current.harness && model === current.model
  const modelSettings = choice.modelSettings ?? (isSameModel ? current.modelSettings : {})
  return { ...last, current: { harness, model, modelSettings, runtimeMode, interactionMode: 'default' } }
}

/** The model lists of the paired computer. Null if the phone is no longer paired with it. */
export function modelCacheOf(pairing: Pairing | null): ProviderModelCache | null {
  try {
    return pairing && adapterFor(pairing).models
  } catch {
    return null
  }
}

const subscribeToNothing = () => () => {}
const zeroRevision = () => 0

function useModelsRevision(pairing: Pairing | null): number {
  const models = modelCacheOf(pairing)
  const revision = models?.revision ?? zeroRevision
  return useSyncExternalStore(models?.onModelsChanged ?? subscribeToNothing, revision, revision)
}

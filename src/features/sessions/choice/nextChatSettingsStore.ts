// Settings of a project's next new chat that differ from the defaults. They were chosen together with an account, or
// belong to a message that returned to the home screen. They are stored with the home screen's draft.
import { useMemo, useSyncExternalStore } from 'react'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { type RuntimePermissionMode, runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
import {
  applyNewChatSettingsChange,
  type NewChatSettings,
  newChatSettingsShape,
} from '@/tarn/models/newChatSettings'
import type { Drafts } from '@/tarn/outgoing/drafts'
import { entries, readJson, type ShapeValidator, text } from '@/tarn/shapes/shapes'
import { outgoingMessageManager, useChatDraftKey } from '../outgoingMessages'
import { type DefaultModels, type ModelPickWithName, useDefaultModels } from './defaultModels'

export interface NextChatSettings {
  readonly model?: ModelPickWithName
  readonly access?: RuntimePermissionMode
  /** Id of the account to use, by agent. */
  readonly accounts: ReadonlyMap<string, string>
}

const choicesShape = entries(newChatSettingsShape)
const accountsShape = entries(entries(text))

/**
 * Returns the key under which the settings of a project's next chat are stored. All chats without a project share one
 * key.
 */
export const nextChatSettingsKey = (project?: Pick<Project, 'id' | 'container'>): string =>
  project && !project.container ? project.id : ''

const parseByProject = <Value>(shape: ShapeValidator<Readonly<Record<string, Value>>>, stored: string) =>
  new Map(Object.entries(readJson(shape, stored, 'next chats') ?? {}))

/**
 * Returns the settings of the next chat. If the user has changed a default after choosing a setting for this chat, the
 * new default applies. `stored` contains the JSON texts with the settings and accounts of all projects.
 */
export function nextChatSettings(
  settingsKey: string,
  stored: { next: string; accounts: string },
  defaults: Pick<DefaultModels, 'modelAt' | 'accessAt'>,
): NextChatSettings {
  const choice = parseByProject(choicesShape, stored.next).get(settingsKey) ?? {}
  const { harness, model, modelName, modelSettings = {}, providerAccountId, runtimeMode } = choice
  const { modelAt = 0, accessAt = 0 } = choice
  const named = harness && model && { pick: { harness, model, modelSettings }, name: modelName ?? model }
  const accountEntries = Object.entries(parseByProject(accountsShape, stored.accounts).get(settingsKey) ?? {})
  return {
    ...(named && modelAt >= (defaults.modelAt ?? 0) && { model: named }),
    ...(runtimeMode &&
      accessAt >= (defaults.accessAt ?? 0) && { access: runtimeModeOf(tarnRuntimeMode(runtimeMode)) }),
    accounts: new Map(
      harness && providerAccountId ? [...accountEntries, [harness, providerAccountId]] : accountEntries,
    ),
  }
}

export class NextChatSettingsStore {
  private readonly drafts: Drafts
  private readonly key: string

  constructor(drafts: Drafts, key: string) {
    this.drafts = drafts
    this.key = key
  }

  readonly readChoices = () => this.drafts.readSerializedDraftOptions(this.key, '.next')
  readonly readAccounts = () => this.drafts.readSerializedDraftOptions(this.key, '.accounts')

  updateSettings(projectId: string, change: NewChatSettings, now = Date.now()): void {
    this.update('.next', choicesShape, all =>
      all.set(projectId, applyNewChatSettingsChange(all.get(projectId) ?? {}, change, now)),
    )
  }

  /** Sets the account for one agent. It applies to all new chats of the project, not only to the next one. */
  setAccount(projectId: string, harness: string, accountId: string): void {
    this.update('.accounts', accountsShape, all =>
      all.set(projectId, { ...all.get(projectId), [harness]: accountId }),
    )
  }

  /** Deletes the settings of the project's next chat. Call this when the first message of that chat is sent. */
  clearSettings(projectId: string): void {
    this.update('.next', choicesShape, all => all.delete(projectId))
  }

  /** Moves the settings of the next chat to another project. Accounts don't move, because each project has its own. */
  moveSettings(fromProjectId: string, toProjectId: string): void {
    if (fromProjectId === toProjectId) return
    this.update('.next', choicesShape, all => {
      const chosen = all.get(fromProjectId)
      if (chosen !== undefined && all.delete(fromProjectId)) all.set(toProjectId, chosen)
    })
  }

  private update<Value>(
    kind: '.next' | '.accounts',
    shape: ShapeValidator<Readonly<Record<string, Value>>>,
    edit: (all: Map<string, Value>) => unknown,
  ): void {
    const all = parseByProject(shape, this.drafts.readSerializedDraftOptions(this.key, kind))
    edit(all)
    const serialized = all.size > 0 ? JSON.stringify(Object.fromEntries(all)) : ''
    this.drafts.writeSerializedDraftOptions(this.key, serialized, kind)
  }
}

export function useNextChatSettingsStore(): NextChatSettingsStore {
  const key = useChatDraftKey()
  return useMemo(() => new NextChatSettingsStore(outgoingMessageManager.drafts, key), [key])
}

export function useNextChatSettings(projectId: string): NextChatSettings {
  const chats = useNextChatSettingsStore()
  const { defaults } = useDefaultModels()
  const next = useSyncExternalStore(
    outgoingMessageManager.drafts.subscribe,
    chats.readChoices,
    chats.readChoices,
  )
  const accounts = useSyncExternalStore(
    outgoingMessageManager.drafts.subscribe,
    chats.readAccounts,
    chats.readAccounts,
  )
  return useMemo(
    () => nextChatSettings(projectId, { next, accounts }, defaults),
    [projectId, next, accounts, defaults],
  )
}

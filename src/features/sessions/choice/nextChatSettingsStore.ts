// Settings of a project's next new chat that differ from the defaults. They were chosen together with an account, or
// belong to a message that returned to the home screen. They are stored with the home screen's draft.
import { useMemo, useSyncExternalStore } from 'react'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { type RuntimePermissionMode, runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
import {
  applyNewChatSettingsChange,
  isAccessCurrent,
  type NewChatSettings,
  newChatSettingsShape,
} from '@/tarn/models/newChatSettings'
import type { ChatAndFieldDraftStore } from '@/tarn/outgoing/drafts'
import { entries, readJson, type ShapeValidator, text } from '@/tarn/shapes/shapes'
import { NO_PROJECT_ID } from '../chatProject'
import { outgoingMessageManager, useChatDraftKey } from '../outgoingMessages'
import { type DefaultModels, type ModelPickWithName, useDefaultModels } from './defaultModels'

export interface NextChatSettings {
  readonly model?: ModelPickWithName
  readonly access?: RuntimePermissionMode
  /** Id of the account to use, by agent. */
  readonly accounts: ReadonlyMap<string, string>
}

const settingsByProjectShape = entries(newChatSettingsShape)
const accountsByProjectShape = entries(entries(text))

/**
 * Returns the key under which the settings of a project's next chat are stored. All chats without a project share one
 * key.
 */
export const nextChatSettingsKey = (project?: Pick<Project, 'id' | 'container'>): string =>
  project && !project.container ? project.id : ''

/**
 * Returns the key under which the settings of the home screen's draft are stored. The draft may belong to a project that
 * was deleted, is hidden on this phone or hasn't loaded yet. The home screen then shows no project, but the draft keeps
 * its settings.
 */
export const draftSettingsKey = (project: Project | undefined, draftProjectId = ''): string =>
  nextChatSettingsKey(project) || (draftProjectId === NO_PROJECT_ID ? '' : draftProjectId)

const parseByProject = <Value>(shape: ShapeValidator<Readonly<Record<string, Value>>>, stored: string) =>
  new Map(Object.entries(readJson(shape, stored, 'next chats') ?? {}))

/**
 * Returns the settings of the next chat. If the user has changed a default after choosing a setting for this chat, the
 * new default applies. `stored` contains the JSON texts with the settings and accounts of all projects. `accountsKey`
 * is the key of the project whose accounts apply.
 */
export function nextChatSettings(
  settingsKey: string,
  stored: { next: string; accounts: string },
  defaults: Pick<DefaultModels, 'modelAt' | 'accessAt'>,
  accountsKey = settingsKey,
): NextChatSettings {
  const choice = parseByProject(settingsByProjectShape, stored.next).get(settingsKey) ?? {}
  const {
    harness,
    model,
    modelName,
    modelSettings = {},
    modelAt = 0,
    providerAccountId,
    runtimeMode,
  } = choice
  const named = harness && model && { pick: { harness, model, modelSettings }, name: modelName ?? model }
  const accountEntries = Object.entries(
    parseByProject(accountsByProjectShape, stored.accounts).get(accountsKey) ?? {},
  )
  return {
    ...(named && modelAt >= (defaults.modelAt ?? 0) && { model: named }),
    ...(isAccessCurrent(choice, defaults) && { access: runtimeModeOf(tarnRuntimeMode(runtimeMode)) }),
    accounts: new Map(
      harness && providerAccountId ? [...accountEntries, [harness, providerAccountId]] : accountEntries,
    ),
  }
}

export class NextChatSettingsStore {
  private readonly drafts: ChatAndFieldDraftStore
  private readonly draftKey: string

  constructor(drafts: ChatAndFieldDraftStore, draftKey: string) {
    this.drafts = drafts
    this.draftKey = draftKey
  }

  readonly readSerializedSettings = () => this.drafts.readSerializedDraftOptions(this.draftKey, '.next')
  readonly readSerializedAccounts = () => this.drafts.readSerializedDraftOptions(this.draftKey, '.accounts')

  updateSettings(settingsKey: string, change: NewChatSettings, now = Date.now()): void {
    this.update('.next', settingsByProjectShape, all =>
      all.set(settingsKey, applyNewChatSettingsChange(all.get(settingsKey) ?? {}, change, now)),
    )
  }

  /**
   * Sets the account for one agent. It applies to all new chats of the project until the app is closed. It is stored
   * only while the home screen's draft has content.
   */
  setAccount(settingsKey: string, harness: string, accountId: string): void {
    this.update('.accounts', accountsByProjectShape, all =>
      all.set(settingsKey, { ...all.get(settingsKey), [harness]: accountId }),
    )
  }

  /** Deletes the settings of the project's next chat. Call this when the first message of that chat is sent. */
  clearSettings(settingsKey: string): void {
    this.update('.next', settingsByProjectShape, all => all.delete(settingsKey))
  }

  /** Moves the settings of the next chat to another project. Accounts don't move, because each project has its own. */
  moveSettings(fromKey: string, toKey: string): void {
    if (fromKey === toKey) return
    this.update('.next', settingsByProjectShape, all => {
      const chosen = all.get(fromKey)
      const prepared = all.get(toKey)
      if (chosen !== undefined && all.delete(fromKey)) all.set(toKey, chosen)
      // The draft was written with the default access. Don't use an access that was prepared before for the other project.
      else if (prepared && this.drafts.hasDraftContent(this.draftKey))
        all.set(toKey, { ...prepared, runtimeMode: undefined })
    })
  }

  private update<Value>(
    kind: '.next' | '.accounts',
    shape: ShapeValidator<Readonly<Record<string, Value>>>,
    edit: (all: Map<string, Value>) => unknown,
  ): void {
    const all = parseByProject(shape, this.drafts.readSerializedDraftOptions(this.draftKey, kind))
    edit(all)
    const serialized = all.size > 0 ? JSON.stringify(Object.fromEntries(all)) : ''
    this.drafts.writeSerializedDraftOptions(this.draftKey, serialized, kind)
  }
}

export function useNextChatSettingsStore(): NextChatSettingsStore {
  const draftKey = useChatDraftKey()
  return useMemo(() => new NextChatSettingsStore(outgoingMessageManager.drafts, draftKey), [draftKey])
}

export function useNextChatSettings(settingsKey: string, accountsKey: string): NextChatSettings {
  const settingsStore = useNextChatSettingsStore()
  const { defaults } = useDefaultModels()
  const next = useSyncExternalStore(
    outgoingMessageManager.drafts.subscribe,
    settingsStore.readSerializedSettings,
    settingsStore.readSerializedSettings,
  )
  const accounts = useSyncExternalStore(
    outgoingMessageManager.drafts.subscribe,
    settingsStore.readSerializedAccounts,
    settingsStore.readSerializedAccounts,
  )
  return useMemo(
    () => nextChatSettings(settingsKey, { next, accounts }, defaults, accountsKey),
    [settingsKey, accountsKey, next, accounts, defaults],
  )
}

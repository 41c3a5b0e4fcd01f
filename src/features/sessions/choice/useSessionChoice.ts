// Model, access and account of a chat, or of the next new chat, with the functions that change them.
import { useMemo } from 'react'
import { type ChangedSessionSettings, useWorkspace } from '@/features/sessions/useWorkspace'
import { t } from '@/i18n'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import type { RuntimePermissionMode } from '@/tarn/agentProviders'
import { strictestAccess } from '@/tarn/models/newChatSettings'
import { ask, tell } from '@/ui/dialogs/dialogQueue'
import { useStableCallback } from '@/ui/useStableCallback'
import { useTrackChatTitle } from '../chatDialogTitles'
import { updateDraftMessageOptions, useDraftMessageOptions } from '../draftMessageOptions'
import { outgoingMessageManager, useChatDraftKey } from '../outgoingMessages'
import { accessSafetyPrompt, DEFAULT_ACCESS } from './agentAccessModes'
import { type ModelPick, type ModelPickWithName, useDefaultModel, useDefaultModels } from './defaultModels'
import {
  draftSettingsKey,
  nextChatSettingsKey,
  useNextChatSettings,
  useNextChatSettingsStore,
} from './nextChatSettingsStore'
import { useCurrentChatSettings } from './useCurrentChatSettings'

export interface SessionSettingsAndActions {
  /** The chosen model. Undefined while it is unknown. */
  chosen: ModelPickWithName | undefined
  /** Undefined while the access is unknown: never guess what an agent may do. */
  access: RuntimePermissionMode | undefined
  plansFirst: boolean | undefined
  /** Id of the account for each agent. Undefined stands for the agent's default account. */
  accounts: ReadonlyMap<string, string | undefined>
  /** For a new chat, the model also becomes the default of later ones. */
  pickModel: (pick: ModelPick, name: string, options?: { providerAccountId?: string }) => void
  /** Resolves to false if the user declines full access. */
  pickAccess: (mode: RuntimePermissionMode) => Promise<boolean>
  /** Changes the plan mode of an existing chat. A new chat stores its plan mode with its draft. */
  pickPlan: (plansFirst: boolean) => void
  /** Prepares the project's next new chat with this account and model. An existing chat keeps its account. */
  pickAccount: (pick: ModelPick, name: string, accountId: string) => void
  /** Clears the settings that were prepared for the next new chat. Call this when its first message is sent. */
  clearPreparedChoice: () => void
}

/** Without `chatId`, returns the settings of the project's next new chat. */
export function useSessionChoice(
  project: Project | undefined,
  chatId?: string | null,
): SessionSettingsAndActions {
  const { configureSession } = useWorkspace()
  const projectKey = nextChatSettingsKey(project)
  const newChatDraftKey = useChatDraftKey()
  const { projectId: draftProjectId } = useDraftMessageOptions(newChatDraftKey)
  const settingsKey = draftSettingsKey(chatId ? undefined : project, draftProjectId)
  const chatSettings = useCurrentChatSettings(chatId)
  const trackTitle = useTrackChatTitle(chatId)
  const next = useNextChatSettings(settingsKey, projectKey)
  const nextChats = useNextChatSettingsStore()
  const defaultModel = useDefaultModel()
  const { defaults, setModel, setRuntimeMode } = useDefaultModels()
  const nextAccess = next.access ?? defaults.runtimeMode ?? DEFAULT_ACCESS
  const access = chatId ? chatSettings.runtimeMode : nextAccess

  const configure = (id: string, changes: ChangedSessionSettings) => {
    const formatTitle = trackTitle()
    configureSession(id, changes).catch(failure => tell(t("Couldn't change this chat"), failure, formatTitle))
  }

  const pickModel = useStableCallback<SessionSettingsAndActions['pickModel']>((pick, name, options = {}) => {
    const account = options.providerAccountId === 'default' ? undefined : options.providerAccountId
    const { harness, model, modelSettings } = pick
    const picked = { harness, model, modelSettings, ...(account && { providerAccountId: account }) }
    if (chatId) return configure(chatId, picked)
    if (account) nextChats.setAccount(projectKey, harness, account)
    setModel({ pick: { harness, model, modelSettings }, name })
  })
  const pickAccess = useStableCallback(async (mode: RuntimePermissionMode) => {
    const question = mode === access ? null : accessSafetyPrompt(mode)
    if (question && !(await ask(question))) return false
    if (chatId) configure(chatId, { runtimeMode: mode })
    // The access also becomes the default of later new chats.
    else setRuntimeMode(mode)
    return true
  })
  const pickPlan = useStableCallback((plansFirst: boolean) => {
    if (chatId) configure(chatId, { interactionMode: plansFirst ? 'plan' : 'default' })
  })
  const pickAccount = useStableCallback<SessionSettingsAndActions['pickAccount']>((pick, name, accountId) => {
    const { harness, model, modelSettings } = pick
    const picked = { harness, model, modelSettings, modelName: name }
    if (chatId) {
      const chatAccess = { runtimeMode: access ?? DEFAULT_ACCESS }
      // Text that is already in the draft for new chats moves to this project, too, but gets no more permissions.
      const hasText = outgoingMessageManager.drafts.hasDraftContent(newChatDraftKey)
      if (hasText) nextChats.moveSettings(settingsKey, projectKey)
      const { runtimeMode } = hasText
        ? strictestAccess(chatAccess, {}, { runtimeMode: nextAccess })
        : chatAccess
      nextChats.updateSettings(projectKey, { ...picked, providerAccountId: accountId, runtimeMode })
      updateDraftMessageOptions(newChatDraftKey, {
        projectId: projectKey,
        ...(chatSettings.plansFirst && { plan: true }),
      })
    } else {
      nextChats.updateSettings(settingsKey, picked)
      nextChats.setAccount(projectKey, harness, accountId)
    }
  })
  const clearPreparedChoice = useStableCallback(() => nextChats.clearSettings(settingsKey))

  const { harness, model, modelName = model ?? '', modelSettings, plansFirst } = chatSettings
  const chatModel = useMemo((): ModelPickWithName | undefined => {
    if (harness === undefined || model === undefined) return undefined
    return { pick: { harness, model, modelSettings: modelSettings ?? {} }, name: modelName }
  }, [harness, model, modelName, modelSettings])
  const chosen = chatId ? chatModel : (next.model ?? defaultModel)
  const accounts = chatId ? (chatSettings.accounts ?? NO_ACCOUNTS) : next.accounts
  return useMemo(
    () => ({
      chosen,
      access,
      plansFirst,
      accounts,
      pickModel,
      pickAccess,
      pickPlan,
      pickAccount,
      clearPreparedChoice,
    }),
    [chosen, access, plansFirst, accounts, pickModel, pickAccess, pickPlan, pickAccount, clearPreparedChoice],
  )
}

const NO_ACCOUNTS: SessionSettingsAndActions['accounts'] = new Map()

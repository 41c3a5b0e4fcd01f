// The model, settings, access mode and account of a chat, with the alternatives and functions to change them. Also
// works for a chat that hasn't started yet.

import { useComputerId } from '@/features/connection/useConnection'
import { chatPlace, NO_PROJECT_ID } from '@/features/sessions/chatProject'
import { accessModes } from '@/features/sessions/choice/agentAccessModes'
import { type SessionSettingsAndActions, useSessionChoice } from '@/features/sessions/choice/useSessionChoice'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { isTarnbotConversation, useChatSummary, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { openNewChat } from '@/features/shell/chatNavigation'
import { t as translateNow, useT } from '@/i18n'
import type { RuntimePermissionMode } from '@/tarn/agentProviders'
import { isTarnManagedAccountId } from '@/tarn/models/managedAccountModels'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'
import type { ProviderAccount } from '@/tarn/models/modelSelectionResolver'
import { ask } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useModelCatalog } from '../catalog/useModelCatalog'
import { type ModelPick, withModel } from '../modelSettings'
import {
  accountForHarness,
  displayedAccountId,
  effectiveModelPick,
  type ModelSettingOption,
  modelEntryFor,
  settingOptions,
} from './effectiveModelChoice'
import { isSameCatalogModel } from './modelRows'

export interface PickerOption extends ModelSettingOption {
  onPick: (value: string) => void
}

export interface ModelPickerState {
  catalog: ModelCatalog | null
  error: string | null
  refresh: () => void
  choice: ModelPick | undefined
  model: ModelEntry | undefined
  pick: (entry: ModelEntry) => void
  options: PickerOption[]
  /** Undefined if the agent has no access modes, or if the current mode isn't known. */
  access: RuntimePermissionMode | undefined
  pickAccess: SessionSettingsAndActions['pickAccess']
  providerAccounts: ProviderAccount[]
  accountId: string
  accountForHarness: (harness: string) => string | undefined
  /**
   * Selects an account. An existing chat can't change its account, so if the user agrees, a new chat opens with the
   * selected account and the draft.
   */
  selectAccount: (accountId: string) => Promise<void>
  resolvedProjectId: string | undefined
}

/** The model pickers offer no access modes for this agent. */
const HARNESS_WITHOUT_ACCESS_MODES = 'fx'

const newChatPrompt = () => ({
  title: translateNow('Start a new chat with this account?'),
  message: translateNow('This chat keeps its current account. Your draft will move to the new chat.'),
  confirm: translateNow('New chat'),
})

export function useModelPicker(projectId?: string, sessionId?: string): ModelPickerState {
  const t = useT()
  const projects = useWorkspaceSelector(({ routeProjects }) => routeProjects)
  const project = projectId ? chatPlace(projects, projectId) : undefined
  const isTarnbot = sessionId !== undefined && isTarnbotConversation(sessionId)
  // Tarnbots have no project, and the project of a hub isn't in any list. For both, use the id of the chat instead.
  const catalogScopeId = project?.id ?? sessionId
  const { catalog, error, refresh } = useModelCatalog(catalogScopeId, sessionId)
  const chatSettings = useSessionChoice(project, sessionId)
  const worktreePath = useChatSummary(sessionId)?.worktreePath
  const computerId = useComputerId()

  const pickerData = {
    catalog,
    chosen: chatSettings.chosen?.pick,
    accounts: chatSettings.accounts,
    exists: sessionId !== undefined,
  }
  const choice = effectiveModelPick(pickerData)
  const model = modelEntryFor(catalog, choice, choice && accountForHarness(pickerData, choice.harness))
  const access = choice?.harness === HARNESS_WITHOUT_ACCESS_MODES ? undefined : chatSettings.access
  const accountId = choice ? displayedAccountId(pickerData, choice.harness) : 'default'

  const pickWithName = ({ harness, model, modelSettings }: ModelPick, name: string) => {
    const pick = { harness, model, modelSettings }
    const account = accountForHarness(pickerData, harness)
    // Don't store an account that the computer would use anyway. Otherwise, the new chat would keep it even if the user
    // selects another account on the computer.
    const isImplied =
      !pickerData.exists && accountForHarness({ ...pickerData, chosen: pick }, harness) === account
    chatSettings.pickModel(pick, name, { ...(account && !isImplied && { providerAccountId: account }) })
  }

  const labels = { fast: t('Fast mode'), off: t('Off'), on: t('On') }
  const settings = choice ? settingOptions(model, choice, labels) : []
  const options = settings.map(
    (option): PickerOption => ({
      ...option,
      onPick: value => {
        if (!choice) return
        const modelSettings = { ...choice.modelSettings, [option.id]: value }
        const isOffered = model && isSameCatalogModel(model, choice)
        pickWithName({ ...choice, modelSettings }, isOffered ? model.name : choice.model)
      },
    }),
  )
  if (choice && access) {
    options.push({
      id: 'access',
      label: t('Before Tarn acts'),
      value: access,
      choices: accessModes().map(({ id, label, destructive }) => ({
        value: id,
        label,
        ...(destructive && { warm: true }),
      })),
      onPick: value => {
        const mode = accessModes().find(({ id }) => id === value)
        if (mode) void chatSettings.pickAccess(mode.id)
      },
    })
  }

  return {
    catalog,
    error,
    refresh,
    choice,
    model,
    pick: entry => {
      if (!choice || isSameCatalogModel(entry, choice)) return
      haptics.selection()
      pickWithName(withModel(choice, entry), entry.name)
    },
    options,
    access,
    pickAccess: chatSettings.pickAccess,
    // Tarnbots and the coordinators of hubs always run with the account that the computer assigns to them.
    providerAccounts:
      isTarnbot || !project
        ? []
        : (catalog?.accounts ?? []).filter(
            ({ id, provider, isUnavailable }) =>
              provider === choice?.harness && (!isUnavailable || id === accountId),
          ),
    accountId,
    accountForHarness: harness => accountForHarness(pickerData, harness),
    async selectAccount(account) {
      if (!choice || !project || account === accountId) return
      if (sessionId !== undefined && !(await ask(newChatPrompt()))) return
      const accountModel = catalog?.told?.includes(account)
        ? modelEntryFor(catalog, choice, account)
        : undefined
      // Keep the model if the new account is a managed one: such an account replaces unavailable models itself.
      const keepsModel = !accountModel || choice.model === 'default' || isTarnManagedAccountId(account)
      const pick =
        keepsModel || isSameCatalogModel(accountModel, choice) ? choice : withModel(choice, accountModel)
      const name = (pick === choice ? model : accountModel)?.name ?? pick.model
      // Also make the new model the default. Later new chats use this account, too, and it may not offer the old
      // default model.
      if (sessionId === undefined && pick !== choice) chatSettings.pickModel(pick, name)
      chatSettings.pickAccount(pick, name, account)
      if (sessionId === undefined) return
      outgoingMessageManager.moveQuoteAndDraftToNewChatDraft(computerId ?? null, sessionId)
      // Always pass the project, because the draft on the home screen may belong to another project.
      if (project.container) openNewChat({ projectId: NO_PROJECT_ID })
      else openNewChat({ projectId: project.id, ...(worktreePath && { copy: worktreePath }) })
    },
    resolvedProjectId: project?.id,
  }
}

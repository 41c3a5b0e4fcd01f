// The model, settings, access and account of one chat, or of one that is about to start: what they are, what else
// there is, and how each is changed. Every picker of the app stands on it.

import { useComputerId } from '@/features/connection/useConnection'
import { chatPlace, NO_PROJECT_ID } from '@/features/sessions/chatPlace'
import { accessModes } from '@/features/sessions/choice/accessModes'
import { type SessionSettingsControls, useSessionChoice } from '@/features/sessions/choice/useSessionChoice'
import { outgoingContent } from '@/features/sessions/outgoing'
import { isTarnbotConversation, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { openNewChat } from '@/features/shell/navigate'
import { t as now, useT } from '@/i18n'
import type { RuntimeMode } from '@/tarn/agentProviders'
import { isTarnManagedAccountId } from '@/tarn/models/managedAccount'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'
import type { ProviderAccount } from '@/tarn/models/modelSelector'
import { ask } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useModelCatalog } from '../catalog/useModelCatalog'
import { type ModelPick, withModel } from '../modelSettings'
import { isSameCatalogModel } from './modelRows'
import {
  accountForHarness,
  displayedAccountId,
  effectiveModelPick,
  type ModelSettingOption,
  modelEntryFor,
  settingOptions,
} from './pickerState'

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
  /** Absent where the agent has no access to choose, or nobody has told which it has. */
  access: RuntimeMode | undefined
  pickAccess: SessionSettingsControls['pickAccess']
  providerAccounts: ProviderAccount[]
  accountId: string
  accountForHarness: (harness: string) => string | undefined
  /** A chat that exists keeps its account: once the user agrees, what he wrote goes along to the next one. */
  selectAccount: (accountId: string) => Promise<void>
  resolvedProjectId: string | undefined
}

/** The one agent that always acts alone. */
const HARNESS_WITHOUT_ACCESS_MODES = 'fx'

const newChatPrompt = () => ({
  title: now('Start a new chat with this account?'),
  message: now('This chat keeps its current account. Your draft will move to the new chat.'),
  confirm: now('New chat'),
})

export function useModelPicker(projectId?: string, sessionId?: string): ModelPickerState {
  const t = useT()
  const projects = useWorkspaceSelector(({ routeProjects }) => routeProjects)
  const place = projectId ? chatPlace(projects, projectId) : undefined
  const isTarnbot = sessionId !== undefined && isTarnbotConversation(sessionId)
  // A Tarnbot has no project, and that of a coordinated project is in no list.
  const catalogScopeId = place?.id ?? sessionId
  const { catalog, error, refresh } = useModelCatalog(catalogScopeId, sessionId)
  const session = useSessionChoice(place, sessionId)
  const computerId = useComputerId()

  const facts = {
    catalog,
    chosen: session.chosen?.pick,
    accounts: session.accounts,
    exists: sessionId !== undefined,
  }
  const choice = effectiveModelPick(facts)
  const model = modelEntryFor(catalog, choice, choice && accountForHarness(facts, choice.harness))
  const access = choice?.harness === HARNESS_WITHOUT_ACCESS_MODES ? undefined : session.access
  const accountId = choice ? displayedAccountId(facts, choice.harness) : 'default'

  const pickWithName = ({ harness, model, modelSettings }: ModelPick, name: string) => {
    const pick = { harness, model, modelSettings }
    const account = accountForHarness(facts, harness)
    // Noted for a new chat, the account that the computer uses now would go on paying after another was selected there.
    const isImplied = !facts.exists && accountForHarness({ ...facts, chosen: pick }, harness) === account
    session.pickModel(pick, name, { ...(account && !isImplied && { providerAccountId: account }) })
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
        if (mode) void session.pickAccess(mode.id)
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
    pickAccess: session.pickAccess,
    // Tarnbots and coordinators run with the account that the computer gives them: no next chat could have another.
    providerAccounts:
      isTarnbot || !place
        ? []
        : (catalog?.accounts ?? []).filter(({ provider }) => provider === choice?.harness),
    accountId,
    accountForHarness: harness => accountForHarness(facts, harness),
    async selectAccount(account) {
      if (!choice || !place || account === accountId) return
      if (sessionId !== undefined && !(await ask(newChatPrompt()))) return
      const accountModel = catalog?.told?.includes(account)
        ? modelEntryFor(catalog, choice, account)
        : undefined
      // A managed account finds another model itself.
      const keepsModel = !accountModel || choice.model === 'default' || isTarnManagedAccountId(account)
      const pick =
        keepsModel || isSameCatalogModel(accountModel, choice) ? choice : withModel(choice, accountModel)
      const name = (pick === choice ? model : accountModel)?.name ?? pick.model
      // Later new chats run with this account, too, and may lack the model that they would start with.
      if (sessionId === undefined && pick !== choice) session.pickModel(pick, name)
      session.pickAccount(pick, name, account)
      if (sessionId === undefined) return
      outgoingContent.moveToNewChatDraft(computerId ?? null, sessionId)
      // Said in any case: words that wait on the home may be meant for another project.
      openNewChat({ projectId: place.container ? NO_PROJECT_ID : place.id })
    },
    resolvedProjectId: place?.id,
  }
}

// The content of the model picker: agents, models, accounts and permissions to choose from, and what a chat or project
// uses now.
import { t } from '@/i18n'
import { harnessOf, PROVIDER_LABELS, type RuntimePermissionMode, runtimeModeOf } from '../agentProviders'
import type { TarnLive } from '../live/liveDesktopState'
import type { ModelSelection } from '../live/projectAndThreadRecords'
import { copy } from '../words/userFacingCopy'
import { isTarnManagedAccountId } from './managedAccountModels'
import { filterEnabledModels, type ModelsByAccountAndProvider, upToDateModelIds } from './modelLists'
import {
  type ModelSelectionResolver,
  modelSettingsFromOptions,
  type ProviderAccount,
  type ProviderAccountChoices,
} from './modelSelectionResolver'
import type { ModelOptionDescriptor, ProviderModel } from './providerInstanceModels'
import type { ProviderModelCache } from './providerModelCache'

export interface ModelCatalog {
  harnesses: { id: string; label: string }[]
  models: ModelEntry[]
  /** By account id. Absent if there are no accounts. */
  modelsByAccount?: Record<string, ModelEntry[]>
  /**
   * Ids of the accounts in `modelsByAccount` whose models are known for certain. The other lists are guesses or may be
   * out of date.
   */
  told?: string[]
  runtimeModes: RuntimeModeChoice[]
  /** This and `selectedAccounts` are absent if there are no accounts to choose from. */
  accounts?: ProviderAccount[]
  selectedAccounts?: ProviderAccountChoices['selectedAccounts']
  /**
   * The group of models that Tarn's own accounts offer, for example "cn" or "global". Currently never set, so
   * `inferTarnAccountLane` derives the group from the models.
   */
  accountLane?: string
  current: CurrentModelSelection
}

export interface ModelEntry {
  id: string
  harness: string
  name: string
  /** The provider that serves the model. Currently never set. */
  provider?: string
  /** The model is served by one of Tarn's own accounts. */
  tarnManaged?: true
  settings: ModelSetting[]
}

export interface ModelSetting {
  id: string
  label: string
  kind: 'select' | 'toggle'
  value: string
  options: { value: string; label: string }[]
  description?: string
}

interface RuntimeModeChoice {
  id: RuntimePermissionMode
  label: string
  hint: string
}

export interface CurrentModelSelection {
  harness: string
  model: string
  modelSettings: Record<string, string>
  runtimeMode: RuntimePermissionMode
  providerAccountId?: string
  interactionMode: 'plan' | 'default'
}

interface CatalogSources {
  live: Pick<TarnLive, 'projects' | 'threads'>
  models: Pick<ProviderModelCache, 'loadModels' | 'snapshot'>
  choices: ModelSelectionResolver
}

/** Rejects if no agent's models could be loaded. */
export async function modelCatalog(
  { live, models, choices }: CatalogSources,
  projectId?: string | null,
  conversationId?: string | null,
): Promise<ModelCatalog> {
  const byProvider = await models.loadModels()
  const byInstance = models.snapshot()?.byInstance ?? (new Map() as Instances)
  const chat = conversationId ? live.threads.get(conversationId) : undefined
  const project = projectId ? live.projects.get(projectId) : undefined

  const baseSelection = chat?.modelSelection ?? choices.rawSelectionFor({}, project)
  const { accounts, selectedAccounts } = choices.accountLanes(project)
  const accountId = baseSelection.instanceId ?? choices.selectedAccountFor(baseSelection.provider, project)
  const currentSelection: ModelSelection = accountId
    ? { ...baseSelection, instanceId: accountId }
    : baseSelection

  const modelsByAccount = entriesByAccount(byInstance)
  return {
    harnesses: [...byProvider.keys()].map(provider => ({
      id: harnessOf(provider),
      label: PROVIDER_LABELS.get(provider) ?? provider,
    })),
    models: [...byProvider].flatMap(([provider, list]) => {
      const selectedAccountId = choices.selectedAccountFor(provider, project)
      const instanceId = displayedAccountId(provider, byInstance, currentSelection, selectedAccountId)
      const accountModels = instanceId ? byInstance.get(instanceId)?.models : undefined
      return modelEntries(accountModels ?? list, provider, instanceId)
    }),
    ...(Object.keys(modelsByAccount).length > 0 && {
      modelsByAccount,
      told: accountIdsWithUpToDateModels(byInstance),
    }),
    runtimeModes: runtimeModes(),
    ...(accounts.length > 0 && { accounts, selectedAccounts }),
    current: {
      harness: harnessOf(baseSelection.provider),
      model: choices.resolveManagedModelSelection(currentSelection).model,
      modelSettings: modelSettingsFromOptions(baseSelection.options),
      runtimeMode: runtimeModeOf(chat?.runtimeMode ?? 'approval-required'),
      ...(accountId && { providerAccountId: accountId }),
      interactionMode: chat?.interactionMode === 'plan' ? 'plan' : 'default',
    },
  }
}

type Instances = ModelsByAccountAndProvider['byInstance']

/**
 * Returns the account to show for an agent: the one in use, or else the selected one, or else the agent's default or
 * first account.
 */
function displayedAccountId(
  provider: string,
  byInstance: Instances,
  currentSelection: ModelSelection,
  selectedAccountId: string | undefined,
): string | undefined {
  const preferred = [
    currentSelection.provider === provider ? currentSelection.instanceId : undefined,
    selectedAccountId,
    provider,
  ]
  const preferredId = preferred.find(instanceId => instanceId !== undefined && byInstance.has(instanceId))
  return preferredId ?? [...byInstance.values()].find(entry => entry.provider === provider)?.instanceId
}

const accountIdsWithUpToDateModels = (byInstance: Instances) =>
  [...byInstance.values()]
    .filter(list => upToDateModelIds(list).length > 0)
    .map(({ instanceId }) => instanceId)

function entriesByAccount(byInstance: Instances): Record<string, ModelEntry[]> {
  const entries = [...byInstance.values()].map(({ instanceId, provider, models }) => {
    return [instanceId, modelEntries(models, provider, instanceId)] as const
  })
  return Object.fromEntries(entries.filter(([, list]) => list.length > 0))
}

function modelEntries(
  models: readonly ProviderModel[],
  provider: string,
  instanceId: string | undefined,
): ModelEntry[] {
  const tarnManaged = isTarnManagedAccountId(instanceId)
  return filterEnabledModels(models).map(model => ({
    id: model.slug,
    harness: harnessOf(provider),
    name: model.name,
    ...(tarnManaged && { tarnManaged }),
    settings: modelSettings(model),
  }))
}

/** Ids of the setting for the reasoning effort. Each agent has its own id for it. */
const EFFORT_SETTINGS: readonly string[] = ['reasoningEffort', 'effort', 'reasoning', 'thinking', 'variant']

function modelSettings(model: ProviderModel): ModelSetting[] {
  const settings = (model.optionDescriptors ?? []).map(settingOf)
  const efforts = model.supportedReasoningEfforts ?? []
  if (efforts.length < 2 || settings.some(({ id }) => EFFORT_SETTINGS.includes(id))) return settings
  const preset = [model.defaultReasoningEffort, 'medium'].find(value =>
    efforts.some(effort => effort.value === value),
  )
  return [
    ...settings,
    {
      id: 'reasoningEffort',
      label: t('How hard to think'),
      kind: 'select',
      value: preset ?? efforts[0]?.value ?? '',
      options: efforts.map(({ value, label }) => ({ value, label: label ?? value })),
    },
  ]
}

function settingOf(descriptor: ModelOptionDescriptor): ModelSetting {
  const { id, label, type, currentValue, description } = descriptor
  const options = descriptor.options ?? []
  const toggle = type === 'boolean'
  const preset = options.find(({ isDefault }) => isDefault)?.id ?? (toggle ? 'false' : options[0]?.id)
  return {
    id,
    label,
    kind: toggle ? 'toggle' : 'select',
    value: String(currentValue ?? preset ?? ''),
    options: toggle
      ? [
          { value: 'false', label: t('Off') },
          { value: 'true', label: t('On') },
        ]
      : options.map(option => ({ value: option.id, label: option.label })),
    ...(description && { description }),
  }
}

function runtimeModes(): RuntimeModeChoice[] {
  return [
    { id: 'supervised', label: copy.supervised, hint: copy.supervisedHint },
    { id: 'auto', label: copy.auto, hint: copy.autoHint },
    { id: 'full-access', label: copy.full, hint: copy.fullHint },
  ]
}

/** Number of models that Tarn's own accounts offer. 0 if there is no such account. */
export function countTarnManagedModels({ models, modelsByAccount = {} }: ModelCatalog): number {
  const ofAccounts = Object.entries(modelsByAccount).flatMap(([accountId, entries]) =>
    isTarnManagedAccountId(accountId) ? entries : [],
  )
  const managed = ofAccounts.length > 0 ? ofAccounts : models.filter(({ tarnManaged }) => tarnManaged)
  return new Set(managed.map(({ id }) => id)).size
}

// Determines which agent, account and model a chat uses. Defaults fill in whatever the user didn't pick.
import { PROVIDER_LABELS, providerOf } from '../agentProviders'
import type { TarnLive } from '../live/liveDesktopState'
import type { DesktopProject, ModelSelection, ProviderStatus, Thread } from '../live/projectAndThreadRecords'
import { isSideThread } from '../titles/listedThreads'
import { isTarnManagedAccountId, resolveMobileModelSelection } from './managedAccountModels'
import { accountForModel, filterEnabledModels, upToDateModelIds } from './modelLists'
import type { ProviderModelCache } from './providerModelCache'
import { isProviderBeingChecked, isProviderReady, isTemporarilyUnavailable } from './providerReadiness'

/** The user's pick, with the phone's ids. Every field is optional. */
export interface ModelPick {
  harness?: unknown
  model?: unknown
  /** Values of the model's settings, by setting id. */
  modelSettings?: Readonly<Record<string, string>> | null
  /** Blank and "default" don't pick an account. */
  providerAccountId?: unknown
}

/** One Claude or Codex account on the computer. */
export interface ProviderAccount {
  id: string
  /** The harness that it belongs to. */
  provider: AccountHarness
  label: string
  isDefault?: true
  /** The account can't be used now, but possibly again later without the user's help. Don't offer it. */
  isUnavailable?: true
}

/** Only these agents let the user choose between accounts. */
type AccountHarness = 'claude' | 'codex'

export interface ProviderAccountChoices {
  accounts: ProviderAccount[]
  selectedAccounts: Partial<Record<AccountHarness, string>>
}

/** Every agent replaces this id with its own default model. */
const DEFAULT_MODEL = 'default'
const FALLBACK_SELECTION: ModelSelection = { provider: 'claudeAgent', model: DEFAULT_MODEL }

type Project = DesktopProject | null | undefined
type Live = Pick<TarnLive, 'threads' | 'providerStatuses'>

export class ModelSelectionResolver {
  private readonly live: Live
  private readonly models: Pick<ProviderModelCache, 'snapshot'>

  constructor(live: Live, models: Pick<ProviderModelCache, 'snapshot'>) {
    this.live = live
    this.models = models
  }

  // ---- Accounts

  /**
   * Returns the accounts that new chats can use. Includes accounts that are only unavailable for now. Otherwise, new
   * chats would run with another account than the user picked, for example while the computer checks its agents after a
   * start. Elsewhere, a lane is a group of models, see `inferTarnAccountLane`.
   */
  accountLanes(project: Project): ProviderAccountChoices {
    const accounts = (this.live.providerStatuses ?? []).flatMap(toProviderAccounts)
    const selectedAccounts: ProviderAccountChoices['selectedAccounts'] = {}
    for (const { id, provider, isDefault, isUnavailable } of accounts) {
      if (!isUnavailable && (isDefault || !selectedAccounts[provider])) selectedAccounts[provider] = id
    }
    const projectDefault = project?.defaultModelSelection
    const harness = projectDefault && accountHarness(projectDefault.provider)
    if (harness && accounts.some(({ id }) => id === projectDefault.instanceId)) {
      selectedAccounts[harness] = projectDefault.instanceId
    }
    return { accounts, selectedAccounts }
  }

  selectedAccountFor(provider: string, project: Project): string | undefined {
    const harness = accountHarness(provider)
    return harness && this.accountLanes(project).selectedAccounts[harness]
  }

  // ---- The last selection

  /** The selection of the latest chat, or another one if its agent can't be used. */
  newestSelection(): ModelSelection {
    return this.firstUsableSelection([])
  }

  /**
   * Returns the first selection in `preferredSelections` whose agent can be used, or else the selection of the latest
   * chat. The model "default" is replaced with the one that the phone shows for it.
   */
  private firstUsableSelection(
    preferredSelections: readonly (ModelSelection | null | undefined)[],
  ): ModelSelection {
    const newest = latestThreadIn(this.live.threads.values())?.modelSelection
    const candidates = [...preferredSelections, newest, FALLBACK_SELECTION].filter(
      selection => selection != null,
    )
    const statuses = this.live.providerStatuses ?? []
    const ready = statuses.filter(isProviderReady).map(({ provider }) => provider)
    const usable = [...ready, ...statuses.filter(isProviderBeingChecked).map(({ provider }) => provider)]
    const defaultSelections = ready.map((provider): ModelSelection => ({ provider, model: DEFAULT_MODEL }))
    const bestSelection = this.withoutSignedOutAccount(
      [...candidates, ...defaultSelections].find(({ provider }) => usable.includes(provider)) ??
        candidates[0] ??
        FALLBACK_SELECTION,
    )
    const enabledIds = this.enabledModelIdsFor(bestSelection.provider, bestSelection.instanceId)
    if (bestSelection.model !== DEFAULT_MODEL || !enabledIds?.[0] || enabledIds.includes(bestSelection.model))
      return bestSelection
    const lists = this.models.snapshot()?.byInstance
    const defaultModel = lists?.get(bestSelection.instanceId ?? bestSelection.provider)?.defaultModel
    return { ...bestSelection, model: enabledIds.find(model => model === defaultModel) ?? enabledIds[0] }
  }

  /**
   * Returns the account to use instead if the user has signed out of the selection's account, removed it or turned it
   * off. Returns undefined if the account needs no replacement, or if no other account can be used.
   */
  replacementAccountFor(
    { provider, instanceId = provider }: Pick<ModelSelection, 'provider' | 'instanceId'>,
    project: Project,
  ): string | undefined {
    const isUsable = this.accountLanes(project).accounts.some(({ id }) => id === instanceId)
    return isUsable ? undefined : this.selectedAccountFor(provider, project)
  }

  /**
   * Returns the selection without its account if another one replaces it. If the other account doesn't offer the model,
   * also replaces the model with "default".
   */
  private withoutSignedOutAccount(selection: ModelSelection): ModelSelection {
    const replacement = this.replacementAccountFor(selection, null)
    if (!replacement) return selection
    const { instanceId: _, ...withoutAccount } = selection
    const { provider, model } = selection
    const offeredIds = upToDateModelIds(this.models.snapshot()?.byInstance.get(replacement))
    const isOffered =
      offeredIds.length === 0 || offeredIds.includes(model) || isTarnManagedAccountId(replacement)
    return isOffered ? withoutAccount : { provider, model: DEFAULT_MODEL }
  }

  latestThread(projectId: string): Thread | undefined {
    return latestThreadIn([...this.live.threads.values()].filter(thread => thread.projectId === projectId))
  }

  // ---- The selection that a command sends

  selectionFor(userPick: ModelPick, project: Project): ModelSelection {
    return this.resolveManagedModelSelection(this.rawSelectionFor(userPick, project))
  }

  /** Like `selectionFor`, but keeps the picked model even if a managed account runs another one instead. */
  rawSelectionFor(userPick: ModelPick, project: Project): ModelSelection {
    const { harness, model, modelSettings } = userPick
    const projectDefault = project?.defaultModelSelection
    if (typeof harness !== 'string' || typeof model !== 'string') {
      const latest = project && this.latestThread(project.id)?.modelSelection
      const base = this.firstUsableSelection([projectDefault, latest])
      const account =
        pickedAccountId(userPick) ?? base.instanceId ?? this.selectedAccountFor(base.provider, project)
      return account ? { ...base, instanceId: account } : base
    }
    const provider = providerOf(harness)
    const presetAccount = projectDefault?.provider === provider ? projectDefault.instanceId : undefined
    // `selectedAccountFor` already prefers the preset account, unless the user has signed out of it.
    const selected = this.selectedAccountFor(provider, project) ?? presetAccount
    const account = pickedAccountId(userPick) ?? this.accountForModel(model, provider, selected)
    const chosen = { provider, ...(account && { instanceId: account }), model, ...optionsOf(modelSettings) }
    return mergeModelSelection(projectDefault, chosen)
  }

  /**
   * Returns the same selection, unless a managed account runs another model instead. While the models of the account
   * aren't known, the selection stays the same.
   */
  resolveManagedModelSelection(requestedSelection: ModelSelection): ModelSelection {
    const { provider, instanceId, model } = requestedSelection
    if (!isTarnManagedAccountId(instanceId)) return requestedSelection
    const effectiveModel = resolveMobileModelSelection({
      model,
      provider,
      accountId: instanceId,
      enabledModelIds: upToDateModelIds(this.models.snapshot()?.byInstance.get(instanceId)),
    })
    return effectiveModel === model ? requestedSelection : { ...requestedSelection, model: effectiveModel }
  }

  /** Whether the computer's models must be loaded first, to find out which account offers the picked model. */
  needsModelListsToResolve(userPick: ModelPick): boolean {
    const { harness, model } = userPick
    if (typeof harness !== 'string' || !model || pickedAccountId(userPick) || this.models.snapshot())
      return false
    const { providerStatuses: statuses } = this.live
    return !statuses || statuses.filter(({ provider }) => provider === providerOf(harness)).length > 1
  }

  accountForModel(
    model: string,
    provider: string,
    selectedAccountId: string | undefined,
  ): string | undefined {
    const lists = [...(this.models.snapshot()?.byInstance.values() ?? [])]
    const providerLists = lists.filter(list => list.provider === provider)
    return accountForModel(
      model,
      selectedAccountId,
      new Map(providerLists.map(list => [list.instanceId, upToDateModelIds(list)])),
    )
  }

  /**
   * Ids of the enabled models of an account, or undefined if they aren't known. Another account's models can't be used
   * instead, because they may not run on this one.
   */
  enabledModelIdsFor(provider: string, instanceId?: string): string[] | undefined {
    const lists = this.models.snapshot()
    const models =
      (instanceId ? lists?.byInstance.get(instanceId)?.models : lists?.byProvider.get(provider)) ?? []
    return models.length > 0 ? filterEnabledModels(models).map(({ slug }) => slug) : undefined
  }
}

/** Leaves out `options` if there are no settings, because empty options would clear those on the computer. */
export function optionsOf(modelSettings: ModelPick['modelSettings']): Pick<ModelSelection, 'options'> {
  const entries = Object.entries(modelSettings ?? {})
  if (entries.length === 0) return {}
  return { options: Object.fromEntries(entries.map(([id, value]) => [id, optionValue(value)])) }
}

/**
 * Returns the chosen selection. If the model is the same as before, keeps the previous account, and all fields that the
 * phone doesn't know.
 */
export function mergeModelSelection(
  previous: ModelSelection | null | undefined,
  chosen: ModelSelection,
): ModelSelection {
  if (previous?.provider !== chosen.provider || previous.model !== chosen.model) return chosen
  const { options: _, ...rest } = previous
  return { ...rest, ...chosen }
}

function optionValue(value: string): string | boolean {
  return value === 'true' || (value === 'false' ? false : value)
}

export function pickedAccountId({ providerAccountId }: ModelPick): string | undefined {
  const id = typeof providerAccountId === 'string' ? providerAccountId.trim() : ''
  return id && id !== 'default' ? id : undefined
}

function accountHarness(provider: string): AccountHarness | undefined {
  if (provider === 'claudeAgent') return 'claude'
  return provider === 'codex' ? 'codex' : undefined
}

function toProviderAccounts(status: ProviderStatus): ProviderAccount[] {
  const { provider, instanceId, displayName, authLabel } = status
  const harness = accountHarness(provider)
  const isReady = isProviderReady(status)
  if (!harness || !(isReady || isTemporarilyUnavailable(status))) return []
  const isDefault = instanceId === provider
  const label = displayName || authLabel || (isDefault ? PROVIDER_LABELS.get(provider) : null) || instanceId
  return [
    {
      id: instanceId,
      provider: harness,
      label: label === 'Tarn Claude' ? 'Tarn' : label,
      ...(isDefault && { isDefault }),
      ...(!isReady && { isUnavailable: true }),
    },
  ]
}

/** Returns the thread that was updated last. If several threads have the same time, returns the first of them. */
function latestThreadIn(threads: Iterable<Thread>): Thread | undefined {
  let latest: Thread | undefined
  let latestAt = Number.NEGATIVE_INFINITY
  for (const thread of threads) {
    // The user has put archived chats away, and side threads may run another model for a single task. Both only count if
    // there are no other threads.
    const at = thread.archivedAt || isSideThread(thread) ? 0 : Date.parse(thread.updatedAt) || 0
    if (at <= latestAt) continue
    latest = thread
    latestAt = at
  }
  return latest
}

/** The reverse of `optionsOf`: converts the options of a selection to settings for the phone's pickers. */
export function modelSettingsFromOptions(options: ModelSelection['options']): Record<string, string> {
  return Object.fromEntries(Object.entries(options ?? {}).map(([id, value]) => [id, String(value)]))
}

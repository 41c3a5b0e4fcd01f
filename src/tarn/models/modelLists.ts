// The lists of models by account and by agent, and how new lists from the computer are merged into them.
import { isTarnManagedAccountId } from './managedAccountModels'
import type { InstanceModels, ProviderModel } from './providerInstanceModels'

export interface ModelsByAccountAndProvider {
  readonly byInstance: ReadonlyMap<string, InstanceModels>
  /** For each agent, the models of its default account, or else of its first account. */
  readonly byProvider: ReadonlyMap<string, readonly ProviderModel[]>
}

export function createModelLists(
  byInstance: ReadonlyMap<string, InstanceModels>,
): ModelsByAccountAndProvider {
  const byProvider = new Map<string, readonly ProviderModel[]>()
  for (const { provider, instanceId, models } of byInstance.values()) {
    if (!byProvider.has(provider) || instanceId === provider) byProvider.set(provider, models)
  }
  return { byInstance, byProvider }
}

export function replaceInstanceModels(
  lists: ModelsByAccountAndProvider | null,
  instanceModels: InstanceModels,
): ModelsByAccountAndProvider {
  return createModelLists(new Map(lists?.byInstance).set(instanceModels.instanceId, instanceModels))
}

const isGuess = ({ source }: InstanceModels) => source === 'static-fallback'

/** Returns the new list of an account, or the current one if the new one is only a guess. */
export function newestRealModels(current: InstanceModels | undefined, fresh: InstanceModels): InstanceModels {
  return isGuess(fresh) && current && !isGuess(current) && current.models.length > 0 ? current : fresh
}

/** Merges a catalog snapshot into the current lists. Only keeps accounts that are ready. */
export function mergeModelSnapshot(
  current: ModelsByAccountAndProvider | null,
  fresh: readonly InstanceModels[],
  isReady: (instanceId: string) => boolean,
): ModelsByAccountAndProvider {
  const byInstance = new Map<string, InstanceModels>()
  const isDefault = (entry: InstanceModels) => entry.instanceId === entry.provider
  for (const entry of [...fresh.filter(isDefault), ...fresh.filter(entry => !isDefault(entry))]) {
    const usable = withEnabledOnly(entry)
    if (!isReady(entry.instanceId) || entry.source === 'not-installed' || usable.models.length === 0) continue
    byInstance.set(entry.instanceId, newestRealModels(current?.byInstance.get(entry.instanceId), usable))
  }
  for (const [instanceId, currentEntry] of current?.byInstance ?? []) {
    if (
      byInstance.has(instanceId) ||
      !isReady(instanceId) ||
      isGuess(currentEntry) ||
      currentEntry.models.length === 0
    )
      continue
    byInstance.set(instanceId, currentEntry)
  }
  return createModelLists(byInstance)
}

export function hasStaleModelLists({ byInstance }: ModelsByAccountAndProvider): boolean {
  return [...byInstance.values()].some(entry => entry.stale && !isGuess(entry))
}

/** Ids of the models that an account certainly offers. Empty if its list is guessed or may be out of date. */
export function upToDateModelIds(instanceModels: InstanceModels | undefined): string[] {
  if (!instanceModels || instanceModels.stale || isGuess(instanceModels)) return []
  return filterEnabledModels(instanceModels.models).map(({ slug }) => slug)
}

/**
 * Returns the selected account, unless it certainly doesn't offer the model and exactly one other account does. If
 * several others do, a guess might charge the wrong one. Managed accounts always stay selected, because they run
 * another model instead.
 */
export function accountForModel(
  model: string,
  selected: string | undefined,
  modelIdsByAccount: ReadonlyMap<string, readonly string[]>,
): string | undefined {
  const has = (account: string) => modelIdsByAccount.get(account)?.includes(model)
  if (!selected || !modelIdsByAccount.get(selected)?.length || has(selected)) return selected
  if (model === 'default' || isTarnManagedAccountId(selected)) return selected
  const otherAccounts = [...modelIdsByAccount.keys()].filter(has)
  return otherAccounts.length === 1 ? otherAccounts[0] : selected
}

function withEnabledOnly(entry: InstanceModels): InstanceModels {
  const models = filterEnabledModels(entry.models)
  return models.length === entry.models.length ? entry : { ...entry, models }
}

export function filterEnabledModels(models: readonly ProviderModel[]): ProviderModel[] {
  return models.filter(({ enabled }) => enabled !== false)
}

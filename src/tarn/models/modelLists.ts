// The lists of models by account and by agent, and what becomes of them when the desktop sends new ones.
import { isTarnManagedAccountId } from './managedAccount'
import type { InstanceModels, ProviderModel } from './records'

export interface ModelsByAccountAndProvider {
  readonly byInstance: ReadonlyMap<string, InstanceModels>
  /** Of each agent the models of its default account, else of its first one. */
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

/** The lists after a catalog snapshot: of accounts that are ready, and never a guess in place of a real list. */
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
    const known = current?.byInstance.get(entry.instanceId)
    const keepsKnown = isGuess(entry) && known && !isGuess(known) && known.models.length > 0
    byInstance.set(entry.instanceId, keepsKnown ? known : usable)
  }
  for (const [instanceId, known] of current?.byInstance ?? []) {
    if (byInstance.has(instanceId) || !isReady(instanceId) || isGuess(known) || known.models.length === 0)
      continue
    byInstance.set(instanceId, known)
  }
  return createModelLists(byInstance)
}

export function hasStaleModelLists({ byInstance }: ModelsByAccountAndProvider): boolean {
  return [...byInstance.values()].some(entry => entry.stale && !isGuess(entry))
}

/** What an account offers for certain; nothing while that is guessed, or may have changed since. */
export function confirmedModelIds(instanceModels: InstanceModels | undefined): string[] {
  if (!instanceModels || instanceModels.stale || isGuess(instanceModels)) return []
  return filterEnabledModels(instanceModels.models).map(({ slug }) => slug)
}

/**
 * The selected account, unless it lacks the model for certain: that was chosen on another one, which goes on running it.
 * Where several have it, nobody guesses which of them pays. Managed accounts run another model in its place.
 */
export function accountForModel(
  model: string,
  selected: string | undefined,
  confirmedModels: ReadonlyMap<string, readonly string[]>,
): string | undefined {
  const has = (account: string) => confirmedModels.get(account)?.includes(model)
  if (!selected || !confirmedModels.get(selected)?.length || has(selected)) return selected
  if (model === 'default' || isTarnManagedAccountId(selected)) return selected
  const others = [...confirmedModels.keys()].filter(has)
  return others.length === 1 ? others[0] : selected
}

function withEnabledOnly(entry: InstanceModels): InstanceModels {
  const models = filterEnabledModels(entry.models)
  return models.length === entry.models.length ? entry : { ...entry, models }
}

export function filterEnabledModels(models: readonly ProviderModel[]): ProviderModel[] {
  return models.filter(({ enabled }) => enabled !== false)
}

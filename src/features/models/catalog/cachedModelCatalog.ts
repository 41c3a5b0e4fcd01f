// Decides whether a model is managed by Tarn, which means that it is served by one of Tarn's own accounts, and which
// logo to show next to it. The cache of the catalog is in `modelCatalogCache.ts`.
import { resolveTarnModelReplacement } from '@tarn/shared/effectiveModel'
import { isTarnManagedInstanceId } from '@tarn/shared/managedInstances'
import { getTarnManagedModelDefinition } from '@tarn/shared/managedModels'
import { TARN_MANAGED_MODEL_DEFINITIONS } from '@tarn/shared/managedModelTable'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'

type CatalogModels = Pick<ModelCatalog, 'models'> & Partial<ModelCatalog>

const TARN_MODEL_NAMES = new Set(
  TARN_MANAGED_MODEL_DEFINITIONS.map(({ displayName }) => displayName.trim().toLowerCase()),
)

export function isTarnCatalogModelIdOrName(idOrName: string | null | undefined): boolean {
  const text = idOrName?.trim().toLowerCase()
  if (!text) return false
  if (text === 'tarn' || TARN_MODEL_NAMES.has(text)) return true
  const bare = text.slice(text.indexOf('/') + 1)
  return getTarnManagedModelDefinition(resolveTarnModelReplacement(bare)) !== null
}

/** What the caller knows about a model. With more fields, `isTarnManagedModel` is more reliable. */
interface ModelIdentity {
  tarnManaged?: boolean
  accountId?: string | null
  harness?: string
  modelId?: string
  /** Display name of the model. */
  label?: string
  catalog?: CatalogModels | null
}

export function isTarnManagedModel(identity: ModelIdentity): boolean {
  const { tarnManaged, accountId, modelId, label, catalog } = identity
  if (tarnManaged !== undefined) return tarnManaged
  if (accountId && accountId !== 'default') return isTarnManagedInstanceId(accountId)
  const row = catalog?.models.find(model => matchesIdentity(model, identity))
  if (row) return row.tarnManaged === true
  if (isTarnCatalogModelIdOrName(modelId) || isTarnCatalogModelIdOrName(label)) return true
  const account = currentAccountId(identity)
  return account !== undefined && account !== 'default' && isTarnManagedInstanceId(account)
}

const normalize = (text: string) => text.trim().toLowerCase()

function matchesIdentity(
  model: ModelCatalog['models'][number],
  { harness, modelId, label }: ModelIdentity,
): boolean {
  if (harness && model.harness !== harness) return false
  return (!!modelId && modelId === model.id) || (!!label && normalize(label) === normalize(model.name))
}

function currentAccountId({ harness, catalog }: ModelIdentity): string | undefined {
  const { selectedAccounts = {}, current } = catalog ?? {}
  if (!harness) return current?.providerAccountId
  const selected = new Map(Object.entries(selectedAccounts)).get(harness)
  return selected ?? (current?.harness === harness ? current.providerAccountId : undefined)
}

/** Returns "tarn" for a managed model, otherwise the model's agent. */
export function logoHarnessForModel(identity: ModelIdentity): string | undefined {
  return isTarnManagedModel(identity) ? 'tarn' : identity.harness
}

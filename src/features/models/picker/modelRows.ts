// Prepares the models of an agent for display. Adds a "Default" row for Codex, and splits long lists into two groups.
import type { Language } from '@/i18n'
import { harnessOf } from '@/tarn/agentProviders'
import type { ModelSelection } from '@/tarn/live/projectAndThreadRecords'
import { resolveMobileModelSelection } from '@/tarn/models/managedAccountModels'
import type { ModelCatalog, ModelEntry } from '@/tarn/models/modelCatalog'
import type { ModelPick } from '../modelSettings'

export const CODEX_DEFAULT_ROW_ID = '__codex_default__'

export interface ModelRow extends ModelEntry {
  /** Only set for the default row: the model that is selected when the user taps this row. */
  targetModel?: ModelEntry
  isDefaultRow?: true
}

export function isSameCatalogModel(
  entry: Pick<ModelEntry, 'harness' | 'id'>,
  pick: Pick<ModelPick, 'harness' | 'model'> | null | undefined,
): boolean {
  return pick?.harness === entry.harness && pick.model === entry.id
}

/** The account that the computer uses for an agent by default. */
export function selectedAccountId(
  catalog: Pick<ModelCatalog, 'selectedAccounts'> | null | undefined,
  harness: string,
): string | undefined {
  return new Map(Object.entries(catalog?.selectedAccounts ?? {})).get(harness)
}

/**
 * Returns the models that an account offers, or all models of the agent if the account has no model list of its own.
 */
export function modelsForAccount(
  { models, modelsByAccount = {} }: Pick<ModelCatalog, 'models' | 'modelsByAccount'>,
  harness: string,
  accountId: string | undefined,
): ModelEntry[] {
  const ofHarness = (entry: ModelEntry) => entry.harness === harness
  const accountModels =
    accountId && Object.hasOwn(modelsByAccount, accountId) ? modelsByAccount[accountId] : undefined
  const offered = accountModels?.filter(ofHarness) ?? []
  return offered.length > 0 ? offered : models.filter(ofHarness)
}

/**
 * Returns the display name of a model. Searches the list of the model's own account first, because other accounts may
 * not have this model.
 */
export function modelNameOf(
  { provider, instanceId = provider, model }: ModelSelection,
  catalog: Pick<ModelCatalog, 'models' | 'modelsByAccount'> | null,
): string {
  const harness = harnessOf(provider)
  const candidates = catalog ? [...modelsForAccount(catalog, harness, instanceId), ...catalog.models] : []
  return candidates.find(entry => isSameCatalogModel(entry, { harness, model }))?.name ?? model
}

interface ActiveAccount {
  catalog: ModelCatalog
  harness: string
  accountId?: string
  language: Language
  /** Whether to add a "Default" row at the top for Codex. Default: true. */
  includeDefaultRow?: boolean
}

export function modelsForActiveAccount(active: ActiveAccount): ModelRow[] {
  const { catalog, harness, language, includeDefaultRow = true } = active
  const explicitAccountId = active.accountId === 'default' ? undefined : active.accountId
  const accountId = explicitAccountId || selectedAccountId(catalog, harness)
  const models = modelsForAccount(catalog, harness, accountId)
  const [first] = models
  const hasDefault = models.some(({ id }) => id === 'default' || id === CODEX_DEFAULT_ROW_ID)
  if (!first || !includeDefaultRow || harness !== 'codex' || hasDefault) return models
  const servedModel = resolveMobileModelSelection({
    model: first.id,
    harness,
    accountId,
    tarnManaged: models.some(({ tarnManaged }) => tarnManaged),
    accountLane: catalog.accountLane,
    enabledModelIds: models.map(({ id }) => id),
  })
  const targetModel = models.find(({ id }) => id === servedModel) ?? first
  const name = { en: 'Default', zh: '默认' }[language]
  return [{ ...targetModel, id: CODEX_DEFAULT_ROW_ID, name, targetModel, isDefaultRow: true }, ...models]
}

const MAX_UNSPLIT_MODELS = 7
const DEFAULT_MODEL_IDS = new Set(['default', 'auto', CODEX_DEFAULT_ROW_ID])

/** Splits a long list: the first models are shown at the top, and the others further down. */
export function splitPrimaryModels<Row extends Pick<ModelEntry, 'id'>>(
  models: readonly Row[],
): { primary: Row[]; other: Row[] } {
  const startsWithDefault = models[0] !== undefined && DEFAULT_MODEL_IDS.has(models[0].id.toLowerCase())
  const primaryCount = models.length <= MAX_UNSPLIT_MODELS ? models.length : startsWithDefault ? 5 : 4
  return { primary: models.slice(0, primaryCount), other: models.slice(primaryCount) }
}

const CLAUDE_FAMILIES = [
  [/\bopus\b/, { en: 'Complex work and everyday tasks', zh: '适用于复杂工作与日常任务' }],
  [/\bfable\b/, { en: 'Hardest reasoning challenges', zh: '应对您最艰巨的挑战' }],
  [/\bsonnet\b/, { en: 'Fast and capable for daily tasks', zh: '处理简单任务效率最高' }],
  [/\bhaiku\b/, { en: 'Fastest for quick answers', zh: '快速解答的最佳选择' }],
] as const

/** One line about what a model is good for. */
export function modelDescription(row: ModelRow, language: Language): string | null {
  if (row.isDefaultRow || row.id === 'default' || row.id === CODEX_DEFAULT_ROW_ID) {
    return { en: 'Recommended set of models', zh: '推荐模型集' }[language]
  }
  const name = `${row.id} ${row.name}`.toLowerCase()
  const family = row.harness === 'claude' && CLAUDE_FAMILIES.find(([word]) => word.test(name))
  if (family) return family[1][language]
  return row.provider?.trim() || null
}

// Finds managed models by id, and sorts them. The functions differ in which spellings of an id they accept, and callers
// rely on these differences.
import {
  type ManagedModelDefinition,
  type ModelTier,
  TARN_MANAGED_MODEL_DEFINITIONS,
} from './managedModelTable.ts'
import { splitModelPrefix } from './modelIds.ts'
import { effortRank, isTarnReasoningEffort, type ReasoningEffort } from './reasoningEfforts.ts'
import { TARN_DROPPED_MODEL_REPLACEMENTS } from './retiredModels.ts'

export type Definitions = readonly ManagedModelDefinition[]

const DEFINITIONS_BY_ID = byId(TARN_MANAGED_MODEL_DEFINITIONS)
const ENABLED_ROWS = TARN_MANAGED_MODEL_DEFINITIONS.filter(row => row.enabled)
const ENABLED_BY_ID = byId(ENABLED_ROWS)
const CATALOG_POSITION: ReadonlyMap<string, number> = new Map(
  ENABLED_ROWS.map(({ id }, position) => [id, position]),
)

export const TARN_MODEL_TIER_BY_ID: ReadonlyMap<string, ModelTier> = new Map(
  ENABLED_ROWS.map(({ id, tier }) => [id, tier]),
)
export const TARN_CLAUDE_1M_MODEL_IDS: readonly string[] = ENABLED_ROWS.filter(row => row.claude1m).map(
  ({ id }) => id,
)

function byId(rows: Definitions): ReadonlyMap<string, ManagedModelDefinition> {
  return new Map(rows.map(row => [row.id, row]))
}

/** Finds an enabled model. The id must be spelled exactly as in the table. */
export function getTarnManagedModelDefinition(
  id: string,
  definitions: Definitions = TARN_MANAGED_MODEL_DEFINITIONS,
): ManagedModelDefinition | null {
  if (definitions === TARN_MANAGED_MODEL_DEFINITIONS) return ENABLED_BY_ID.get(id) ?? null
  return definitions.find(row => row.enabled && row.id === id) ?? null
}

/** Finds a model, even if it is disabled. Takes an id without a prefix. */
export function anyManagedModelDefinition(
  bareId: string,
  definitions: Definitions = TARN_MANAGED_MODEL_DEFINITIONS,
): ManagedModelDefinition | null {
  if (definitions === TARN_MANAGED_MODEL_DEFINITIONS) return DEFINITIONS_BY_ID.get(bareId) ?? null
  return definitions.find(row => row.id === bareId) ?? null
}

function successorOf(bareId: string): string {
  return TARN_DROPPED_MODEL_REPLACEMENTS.get(bareId) ?? bareId
}

/** A retired model has the tier of its successor. Unknown models count as flagships. */
export function tarnModelTier(modelId: string): ModelTier {
  return DEFINITIONS_BY_ID.get(successorOf(splitModelPrefix(modelId).bare))?.tier ?? 'flagship'
}

export function tarnCatalogModelDisplayName(id: string | null | undefined): string | null {
  return (id && ENABLED_BY_ID.get(splitModelPrefix(id).bare)?.displayName) || null
}

export function isTarnClaude1mModel(modelId: string): boolean {
  return TARN_CLAUDE_1M_MODEL_IDS.includes(splitModelPrefix(modelId).bare)
}

export function tarnOpenCodeModelLimits(modelId: string): { context: number; output: number } | null {
  const row = ENABLED_BY_ID.get(successorOf(splitModelPrefix(modelId).bare))
  return row ? { context: row.openCodeContextLimit, output: row.openCodeMaxOutputTokens } : null
}

/** Returns a new list in catalog order. Models that aren't in the table come last, in their original order. */
export function sortByTarnCatalogOrder<Option extends { slug: string }>(
  options: readonly Option[],
): Option[] {
  const optionsWithPositions = options.map(option => ({
    option,
    position: CATALOG_POSITION.get(splitModelPrefix(option.slug).bare) ?? CATALOG_POSITION.size,
  }))
  return optionsWithPositions.sort((a, b) => a.position - b.position).map(({ option }) => option)
}

/** Returns the closest reasoning effort that the model supports, or null if its effort can't be chosen. */
export function normalizeTarnReasoningEffort(modelId: string, effort: unknown): ReasoningEffort | null {
  const reasoning = getTarnManagedModelDefinition(modelId)?.reasoning
  if (!reasoning) return null
  if (!isTarnReasoningEffort(effort)) return reasoning.default
  const requestedRank = effortRank(effort)
  const distance = (level: ReasoningEffort) => Math.abs(effortRank(level) - requestedRank)
  // If two levels are equally close, choose the default, or else the lower one, which comes first in the list.
  return reasoning.levels.reduce((best, level) => {
    const farther = distance(level) - distance(best)
    return farther < 0 || (farther === 0 && level === reasoning.default) ? level : best
  })
}

/**
 * Returns the price of one input token and one output token together. The cheapest model is the one with the lowest
 * result.
 */
export function tarnModelCardReferenceCost(pricedModel: ManagedModelDefinition): number {
  return pricedModel.costCardNanoUsdPerToken.input + pricedModel.costCardNanoUsdPerToken.output
}

// Looks managed models up by id, and orders them. How much each lookup forgives in the way an id is written is
// part of what it promises.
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
  ENABLED_ROWS.map(({ id }, place) => [id, place]),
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

/** Takes the id exactly as it stands in the table; disabled models are not found. */
export function getTarnManagedModelDefinition(
  id: string,
  definitions: Definitions = TARN_MANAGED_MODEL_DEFINITIONS,
): ManagedModelDefinition | null {
  if (definitions === TARN_MANAGED_MODEL_DEFINITIONS) return ENABLED_BY_ID.get(id) ?? null
  return definitions.find(row => row.enabled && row.id === id) ?? null
}

/** Takes a bare id and finds disabled models too. */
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

/** Retired ids count as their successors, unknown ones as flagships. */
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

/** A new list in catalog order; what the table does not know comes last, in the order it had. */
export function sortByTarnCatalogOrder<Option extends { slug: string }>(
  options: readonly Option[],
): Option[] {
  const placed = options.map(option => ({
    option,
    position: CATALOG_POSITION.get(splitModelPrefix(option.slug).bare) ?? CATALOG_POSITION.size,
  }))
  return placed.sort((a, b) => a.position - b.position).map(({ option }) => option)
}

/** The nearest effort that the model supports; null when its effort can't be chosen. */
export function normalizeTarnReasoningEffort(modelId: string, effort: unknown): ReasoningEffort | null {
  const reasoning = getTarnManagedModelDefinition(modelId)?.reasoning
  if (!reasoning) return null
  if (!isTarnReasoningEffort(effort)) return reasoning.default
  const wanted = effortRank(effort)
  const distance = (level: ReasoningEffort) => Math.abs(effortRank(level) - wanted)
  // Of two equally near ones the default, else the lower: the levels rise, so the first found is the lower.
  return reasoning.levels.reduce((best, level) => {
    const farther = distance(level) - distance(best)
    return farther < 0 || (farther === 0 && level === reasoning.default) ? level : best
  })
}

/** What models are ordered by when the cheapest is wanted. */
export function tarnModelCardReferenceCost(definition: ManagedModelDefinition): number {
  return definition.costCardNanoUsdPerToken.input + definition.costCardNanoUsdPerToken.output
}

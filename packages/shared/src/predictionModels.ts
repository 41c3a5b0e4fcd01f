// The small, cheap model of each family that the desktop uses for predictions.
import { TARN_ACCESS_LANES } from './accessLanes.ts'
import { isTarnModelEnabledForLane } from './effectiveModel.ts'
import { tarnModelCardReferenceCost } from './managedModels.ts'
import { type ManagedModelDefinition, TARN_MANAGED_MODEL_DEFINITIONS } from './managedModelTable.ts'
import { type ModelFamily, TARN_MODEL_FAMILIES } from './upstreams.ts'

/**
 * Runs on import and needs at least one enabled model per family: `reduce` without a start value
 * throws on an empty list.
 */
const PREDICTION_ROWS = TARN_MODEL_FAMILIES.map(choosePredictionModel)

export const TARN_PREDICTION_MODEL_BY_FAMILY = Object.fromEntries(
  PREDICTION_ROWS.map(row => [row.family, row.id]),
) as Readonly<Record<ModelFamily, string>>

/**
 * Sorts a copy, because `sort` works in place. At equal cost light models come first, then the
 * order of the definitions table decides, which works because the rows are the table's own
 * objects.
 */
export const TARN_PREDICTION_MODELS_BY_COST: readonly string[] = [...PREDICTION_ROWS]
  .sort(
    (a, b) =>
      tarnModelCardReferenceCost(a) - tarnModelCardReferenceCost(b) ||
      Number(b.tier === 'light') - Number(a.tier === 'light') ||
      TARN_MANAGED_MODEL_DEFINITIONS.indexOf(a) - TARN_MANAGED_MODEL_DEFINITIONS.indexOf(b),
  )
  .map(({ id }) => id)

/**
 * Prefers models that are available on every lane where the family is offered, then light models, then the cheapest.
 */
function choosePredictionModel(family: ModelFamily): ManagedModelDefinition {
  const members = TARN_MANAGED_MODEL_DEFINITIONS.filter(row => row.enabled && row.family === family)
  // Lanes where no model of the family is offered are left out, as they would otherwise disqualify
  // every model below.
  const lanes = TARN_ACCESS_LANES.filter(lane => members.some(row => isOfferedOn(row, lane)))
  const everywhere = members.filter(row => lanes.every(lane => isOfferedOn(row, lane)))
  // If no single model covers all of those lanes, any enabled member may be chosen.
  const choice = everywhere.length > 0 ? everywhere : members
  const light = choice.filter(row => row.tier === 'light')
  // The strict comparison keeps the earlier row on a tie: with costs 3, 2 and 2, the second wins.
  return (light.length > 0 ? light : choice).reduce((best, row) =>
    tarnModelCardReferenceCost(row) < tarnModelCardReferenceCost(best) ? row : best,
  )
}

function isOfferedOn(row: ManagedModelDefinition, lane: (typeof TARN_ACCESS_LANES)[number]): boolean {
  return row.lanes.includes(lane) && isTarnModelEnabledForLane(row, lane)
}

// Chooses the upstream of a managed model, which is the outside service through which the model is reached.
import type { ModelScope } from './accessLanes.ts'
import { type Definitions, getTarnManagedModelDefinition } from './managedModels.ts'
import type { ManagedModelDefinition, ModelOrigin } from './managedModelTable.ts'
import { TARN_MANAGED_MODEL_DEFINITIONS } from './managedModelTable.ts'
import {
  type FamilyUpstreams,
  TARN_CN_APIMART_FAMILIES,
  TARN_CN_DIRECT_UPSTREAM_BY_FAMILY,
  type TextEndpoint,
  type UpstreamBinding,
  type UpstreamProvider,
} from './upstreams.ts'

export function tarnUpstreamBinding(
  modelId: string,
  upstream: UpstreamProvider,
  definitions?: Definitions,
): UpstreamBinding | null {
  return getTarnManagedModelDefinition(modelId, definitions)?.upstream[upstream] ?? null
}

export function isTarnModelEnabledOnUpstream(
  modelId: string,
  upstream: UpstreamProvider,
  endpoint: TextEndpoint,
  definitions?: Definitions,
): boolean {
  return tarnUpstreamBinding(modelId, upstream, definitions)?.endpoints.includes(endpoint) ?? false
}

export function tarnUpstreamModelIds(
  upstream: UpstreamProvider,
  endpoint?: TextEndpoint | null,
  definitions: Definitions = TARN_MANAGED_MODEL_DEFINITIONS,
): string[] {
  return definitions
    .filter(row => {
      const binding = row.enabled ? row.upstream[upstream] : undefined
      return binding !== undefined && (!endpoint || binding.endpoints.includes(endpoint))
    })
    .map(({ id }) => id)
}

/** Returns the preferred service of the model's family, or else the first service in the list that has the model. */
export function resolveTarnUpstreamForModel(
  modelId: string,
  upstreams: readonly UpstreamProvider[],
  familyOverrides: FamilyUpstreams = {},
  definitions?: Definitions,
): UpstreamProvider | null {
  const row = getTarnManagedModelDefinition(modelId, definitions)
  return row && preferredUpstream(row, upstreams, familyOverrides)
}

function preferredUpstream(
  row: ManagedModelDefinition,
  upstreams: readonly UpstreamProvider[],
  familyOverrides: FamilyUpstreams,
): UpstreamProvider | null {
  const usable = upstreams.filter(upstream => row.upstream[upstream])
  return usable.find(upstream => upstream === familyOverrides[row.family]) ?? usable[0] ?? null
}

export function preferredBinding(
  row: ManagedModelDefinition,
  upstreams: readonly UpstreamProvider[],
  familyOverrides: FamilyUpstreams,
): UpstreamBinding | null {
  const upstream = preferredUpstream(row, upstreams, familyOverrides)
  return (upstream && row.upstream[upstream]) ?? null
}

/** The services to try for a model, in this order. */
export function resolveTarnUpstreamCandidatesForModel(
  modelId: string,
  upstreams: readonly UpstreamProvider[],
  familyOverrides: FamilyUpstreams = {},
  definitions?: Definitions,
): UpstreamProvider[] {
  const row = getTarnManagedModelDefinition(modelId, definitions)
  if (!row) return []
  const override = familyOverrides[row.family]
  const isApimartFamily = TARN_CN_APIMART_FAMILIES.includes(row.family)
  const isUsable = (upstream: UpstreamProvider | undefined): upstream is UpstreamProvider =>
    upstream !== undefined && upstreams.includes(upstream) && row.upstream[upstream] !== undefined

  const onlyApimart = isApimartFamily || upstreams.every(upstream => upstream === 'apimart')
  if (override === 'apimart' && isUsable(override) && onlyApimart) return [override]

  const skipsApimart = !isApimartFamily && override !== 'apimart' && upstreams.includes('openrouter')
  const candidates = [
    override,
    TARN_CN_DIRECT_UPSTREAM_BY_FAMILY[row.family],
    'openrouter' as const,
    ...upstreams.filter(upstream => !(skipsApimart && upstream === 'apimart')),
  ]
  return [...new Set(candidates.filter(isUsable))]
}

export function isTarnModelOriginInScope(origin: ModelOrigin, allowedOrigins: ModelScope): boolean {
  return allowedOrigins === 'all' || origin === 'domestic'
}

/** Models that aren't in the table belong to every scope. */
export function isTarnModelInScope(modelId: string, origins: ModelScope, definitions?: Definitions): boolean {
  const row = getTarnManagedModelDefinition(modelId, definitions)
  return !row || isTarnModelOriginInScope(row.origin, origins)
}

// Determines which managed models an account can use, and which model a chat really runs on. If the requested model
// isn't supported, the chat runs on the default model of the account's access lane (see `accessLanes.ts`).
import { type AccessLane, isTarnAccessLane, TARN_ACCESS_LANE_SPECS } from './accessLanes.ts'
import { anyManagedModelDefinition, type Definitions } from './managedModels.ts'
import { type ManagedModelDefinition, TARN_MANAGED_MODEL_DEFINITIONS } from './managedModelTable.ts'
import { splitModelPrefix } from './modelIds.ts'
import { isTarnModelOriginInScope, preferredBinding } from './modelRouting.ts'
import { TARN_DROPPED_MODEL_REPLACEMENTS } from './retiredModels.ts'
import {
  type ModelFamily,
  TARN_REALM_FAMILY_UPSTREAM_OVERRIDES,
  TARN_REALM_UPSTREAMS,
  type TextEndpoint,
  type UpstreamBinding,
} from './upstreams.ts'

export type ManagedEngine = 'codex' | 'claude-code' | 'opencode'

/** The API endpoint that each engine uses. */
const ENGINE_ENDPOINTS: ReadonlyMap<string, TextEndpoint> = new Map<ManagedEngine, TextEndpoint>([
  ['codex', '/v1/responses'],
  ['claude-code', '/v1/messages'],
  ['opencode', '/v1/chat/completions'],
])

export function tarnEngineEndpoint(agentEngine: string): TextEndpoint | undefined {
  return ENGINE_ENDPOINTS.get(agentEngine)
}

export const TARN_LANE_ENGINE_DEFAULTS: Readonly<
  Record<AccessLane, Readonly<Record<ManagedEngine, string>>>
> = {
  cn: {
    codex: 'deepseek-v4.1-flash',
    'claude-code': 'deepseek-v4.1-flash',
    opencode: 'deepseek-v4.1-flash',
  },
  global: { codex: 'gpt-6-luna', 'claude-code': 'claude-sonnet-5-5', opencode: 'deepseek-v4.1-flash' },
  enterprise: { codex: 'gpt-6-luna', 'claude-code': 'claude-sonnet-5-5', opencode: 'deepseek-v4.1-flash' },
}

type ModelIds = Iterable<string>

/**
 * `definitions` replaces the default table of models. `enabledModelIds` contains the ids that are enabled for an
 * account, and overrides what the table enables. An empty list allows no model at all.
 */
export type ManagedModelSource = Definitions | { definitions?: Definitions; enabledModelIds?: ModelIds }

interface ResolvedModelSource {
  definitions: Definitions
  /** Ids of the enabled models. Null if the definitions determine which models are enabled. */
  enabledIds: ReadonlySet<string> | null
}

function resolveModelSource(
  source: ManagedModelSource = TARN_MANAGED_MODEL_DEFINITIONS,
): ResolvedModelSource {
  if (isDefinitions(source)) return { definitions: source, enabledIds: null }
  const { definitions = TARN_MANAGED_MODEL_DEFINITIONS, enabledModelIds } = source
  return { definitions, enabledIds: enabledModelIds ? normalizeEnabledModelSet(enabledModelIds) : null }
}

function isDefinitions(source: ManagedModelSource): source is Definitions {
  return Array.isArray(source)
}

function normalizeEnabledModelSet(ids: ModelIds): ReadonlySet<string> {
  return new Set([...ids].filter(id => id.trim()).map(id => splitModelPrefix(id).bare))
}

export function isTarnModelEnabledForLane(
  model: ManagedModelDefinition | string,
  lane: string,
  definitions: Definitions = TARN_MANAGED_MODEL_DEFINITIONS,
): boolean {
  const row =
    typeof model === 'string' ? anyManagedModelDefinition(splitModelPrefix(model).bare, definitions) : model
  if (!row?.enabled) return false
  return !isTarnAccessLane(lane) || row.enabledByLane?.[lane] !== false
}

/** Returns how to reach the model from an access lane, or null if the model can't be used there. */
function laneUpstreamBinding(
  row: ManagedModelDefinition,
  lane: string,
  enabledIds: ReadonlySet<string> | null,
): UpstreamBinding | null {
  if (enabledIds ? !enabledIds.has(row.id) : !isTarnModelEnabledForLane(row, lane)) return null
  if (!isTarnAccessLane(lane) || !row.lanes.includes(lane)) return null
  const { realm, modelScope } = TARN_ACCESS_LANE_SPECS[lane]
  if (!isTarnModelOriginInScope(row.origin, modelScope)) return null
  return preferredBinding(row, TARN_REALM_UPSTREAMS[realm], TARN_REALM_FAMILY_UPSTREAM_OVERRIDES[realm])
}

function usableModels(
  lane: string,
  { definitions, enabledIds }: ResolvedModelSource,
  serves: (binding: UpstreamBinding, row: ManagedModelDefinition) => boolean,
): ManagedModelDefinition[] {
  return definitions.filter(row => {
    const binding = laneUpstreamBinding(row, lane, enabledIds)
    return binding !== null && serves(binding, row)
  })
}

export function tarnLaneModelIds(
  lane: string,
  endpoint?: TextEndpoint | null,
  modelSource?: ManagedModelSource,
): string[] {
  return idsOf(usableModels(lane, resolveModelSource(modelSource), servesEndpoint(endpoint)))
}

function servesEndpoint(endpoint: TextEndpoint | null | undefined) {
  return (binding: UpstreamBinding) => !endpoint || binding.endpoints.includes(endpoint)
}

export function tarnLaneEngineModelIds(
  accessLane: string,
  agentEngine: string,
  modelSource?: ManagedModelSource,
): string[] {
  return idsOf(usableModels(accessLane, resolveModelSource(modelSource), isUsableBy(agentEngine)))
}

/**
 * Returns a function that checks whether an engine can use a model, either through the engine's own endpoint or through
 * chat completions.
 */
function isUsableBy(engine: string) {
  const engineEndpoint = tarnEngineEndpoint(engine)
  return ({ endpoints }: UpstreamBinding, { family }: ManagedModelDefinition): boolean => {
    if (engineEndpoint && endpoints.includes(engineEndpoint)) return true
    return endpoints.includes('/v1/chat/completions') && canUseChatCompletions(engine, family)
  }
}

function canUseChatCompletions(engine: string, family: ModelFamily): boolean {
  return family !== 'claude' && !(engine === 'claude-code' && family === 'openai')
}

function idsOf(rows: Definitions): string[] {
  return rows.map(({ id }) => id)
}

export interface EffectiveModelRequest {
  requestedModel?: string | null
  /** Defaults to "cn". */
  lane?: string | null
  /** Any engine except "codex" and "claude-code" counts as "opencode". */
  engine?: string | null
  definitions?: Definitions
  enabledModelIds?: ModelIds
}

/** Returns a model that the lane and the engine support, or null if there is none. */
export function resolveTarnEffectiveModel(request: EffectiveModelRequest): string | null {
  const lane = request.lane ?? 'cn'
  const engine = request.engine == null ? null : managedEngine(request.engine)
  const usable = usableModels(lane, resolveModelSource(request), engine ? isUsableBy(engine) : () => true)
  const fallback = fallbackModel(usable, lane, engine ?? 'codex')
  if (fallback === null || !request.requestedModel?.trim()) return fallback

  const { prefix, bare } = splitModelPrefix(request.requestedModel)
  const modelId = TARN_DROPPED_MODEL_REPLACEMENTS.get(bare) ?? bare
  // Keep only the prefix "tarn/". Any other prefix names a vendor, and would select that vendor's own model.
  const tarnPrefix = prefix.toLowerCase() === 'tarn/' ? 'tarn/' : ''
  return tarnPrefix + (usable.some(({ id }) => id === modelId) ? modelId : fallback)
}

function managedEngine(engine: string): ManagedEngine {
  return engine === 'codex' || engine === 'claude-code' ? engine : 'opencode'
}

function fallbackModel(usable: Definitions, lane: string, engine: ManagedEngine): string | null {
  const laneDefault = isTarnAccessLane(lane) ? TARN_LANE_ENGINE_DEFAULTS[lane][engine] : null
  const row =
    usable.find(({ id }) => id === laneDefault) ?? usable.find(({ tier }) => tier === 'light') ?? usable[0]
  return row?.id ?? null
}

export function tarnLaneEngineDefaultModel(
  lane: string,
  engine: string,
  modelSource?: ManagedModelSource,
): string | null {
  return resolveTarnEffectiveModel({ lane, engine, ...requestFrom(modelSource) })
}

function requestFrom(
  source: ManagedModelSource = {},
): Pick<EffectiveModelRequest, 'definitions' | 'enabledModelIds'> {
  return isDefinitions(source) ? { definitions: source } : source
}

export function tarnLaneDefaultModel(accessLane: string, modelSource?: ManagedModelSource): string | null {
  return tarnLaneEngineDefaultModel(accessLane, 'codex', modelSource)
}

/** The models that an engine can use on a lane, with the lane's default first. */
export function tarnLaneEngineLineup(
  accessLane: string,
  agentEngine: string,
  modelSource?: ManagedModelSource,
): string[] {
  const first = tarnLaneEngineDefaultModel(accessLane, agentEngine, modelSource)
  const ids = tarnLaneEngineModelIds(accessLane, agentEngine, modelSource)
  return first === null ? ids : [first, ...ids.filter(id => id !== first)]
}

export function tarnVendorLightModel(family: ModelFamily, modelSource?: ManagedModelSource): string | null {
  const { definitions, enabledIds } = resolveModelSource(modelSource)
  const isEnabled = (row: ManagedModelDefinition) => (enabledIds ? enabledIds.has(row.id) : row.enabled)
  return definitions.find(row => row.family === family && row.tier === 'light' && isEnabled(row))?.id ?? null
}

/**
 * Replaces the id of a retired model with its successor, or with the lane's default model if the successor isn't
 * enabled on this lane. Returns any other id unchanged.
 */
export function resolveTarnModelReplacement(
  modelId: string,
  lane?: string | null,
  engine?: string | null,
): string {
  const { prefix, bare } = splitModelPrefix(modelId)
  const successor = TARN_DROPPED_MODEL_REPLACEMENTS.get(bare)
  if (successor === undefined) return modelId
  if (!lane || isTarnModelEnabledForLane(successor, lane)) return prefix + successor
  const fallback = tarnLaneEngineDefaultModel(lane, engine || 'codex')
  return fallback === null ? modelId : prefix + fallback
}

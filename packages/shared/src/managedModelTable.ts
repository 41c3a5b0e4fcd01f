// The managed models in catalog order. If several models are equally suitable, the first one is chosen.
import { type AccessLane, TARN_ACCESS_LANES } from './accessLanes.ts'
import type { ReasoningEffort } from './reasoningEfforts.ts'
import type { ModelFamily, TextEndpoint, UpstreamBinding, UpstreamProvider } from './upstreams.ts'

/**
 * The type below is derived from this array, so a new tier has to be added only here. The
 * fallbacks in `effectiveModel.ts` search for "light" by name.
 */
export const TARN_MODEL_TIERS = ['light', 'flagship'] as const
export type ModelTier = (typeof TARN_MODEL_TIERS)[number]
/**
 * Compared with the model scope of an access lane, in addition to the check of `lanes`. A model
 * must pass both to be usable.
 */
export type ModelOrigin = 'domestic' | 'international'

/**
 * A model is usable on a lane only if it is enabled, lists the lane, has an origin within the
 * lane's scope and has a binding to an upstream service of the lane's realm. The engine then needs
 * a suitable endpoint in that binding.
 */
export interface ManagedModelDefinition {
  /**
   * Lookups compare this with the bare part of a requested id, so it must not contain a prefix
   * such as "tarn/".
   */
  id: string
  displayName: string
  family: ModelFamily
  /**
   * If the lane's default model isn't usable, the first usable light model replaces it, before any
   * flagship is considered.
   */
  tier: ModelTier
  /** The access lanes on which the model may be offered. */
  lanes: readonly AccessLane[]
  /**
   * False turns the model off on every lane, and a true value in `enabledByLane` can't turn it on
   * again. An account's own list of enabled ids overrides both fields.
   */
  enabled: boolean
  /** Turns the model off for some of its access lanes. */
  enabledByLane?: Readonly<Partial<Record<AccessLane, boolean>>>
  costCardNanoUsdPerToken: TokenCosts
  /** The context window and all other limits are in tokens. */
  contextWindow: number
  maxOutputTokens: number
  inputModalities: readonly ('text' | 'image')[]
  supportsTools: boolean
  supportsImageInput: boolean
  /** Whether this is a Claude model with a context of one million tokens. */
  claude1m: boolean
  openCodeContextLimit: number
  openCodeMaxOutputTokens: number
  /** Null if users can't choose the reasoning effort. */
  reasoning: { levels: readonly ReasoningEffort[]; default: ReasoningEffort } | null
  supportsParallelToolCalls: boolean
  supportsFastMode: boolean
  origin: ModelOrigin
  /** The model's id and endpoints at each upstream service. Services that aren't listed can't run the model. */
  upstream: Readonly<Partial<Record<UpstreamProvider, UpstreamBinding>>>
}

/** Price of one token in billionths of a US dollar: 8000 is 8 dollars per million tokens. */
interface TokenCosts {
  input: number
  cachedInput: number
  cacheWrite: number
  output: number
}

/**
 * Caps only the output limit for OpenCode, while `maxOutputTokens` keeps the model's full limit.
 */
export const TARN_OPENCODE_MAX_OUTPUT_TOKENS = 32_768

/** The fields that the table specifies for each model. All other fields are derived from them. */
interface ModelRow
  extends Pick<
    ManagedModelDefinition,
    | 'id'
    | 'displayName'
    | 'family'
    | 'tier'
    | 'enabledByLane'
    | 'costCardNanoUsdPerToken'
    | 'contextWindow'
    | 'maxOutputTokens'
    | 'inputModalities'
    | 'reasoning'
  > {
  /**
   * Counts as true if omitted.
   */
  enabled?: boolean
}

/**
 * The family also serves as the key of the vendor's own service in `upstream`, so it must equal
 * that service's name among the upstream providers. OpenAI and Claude models have no such direct
 * binding here and use the other row type.
 */
type DomesticModelRow = ModelRow & {
  family: Exclude<ModelFamily, 'openai' | 'claude'>
  openrouterModelId: string
  /** The model's id at its vendor's own service. */
  directModelId: string
}

type InternationalModelRow = ModelRow & {
  family: 'openai' | 'claude'
  openrouterModelId: string
  apimartModelId: string
}

/**
 * Adds the fields that are computed in the same way for all models. The builders must remove their
 * service-specific ids first, because whatever remains in `row` is copied into the definition.
 */
function withCommonFields({ enabled = true, enabledByLane, ...row }: ModelRow) {
  return {
    ...row,
    enabled,
    ...(enabledByLane && { enabledByLane }),
    supportsTools: true,
    supportsImageInput: row.inputModalities.includes('image'),
    openCodeContextLimit: row.contextWindow,
    openCodeMaxOutputTokens: Math.min(row.maxOutputTokens, TARN_OPENCODE_MAX_OUTPUT_TOKENS),
    supportsParallelToolCalls: true,
  }
}

/**
 * Builds a model that may be offered on all lanes and is reachable through chat completions only.
 * Codex and Claude Code can still use it, because `isUsableBy` accepts that endpoint for these
 * families.
 */
export function domesticChatModel(chineseModelRow: DomesticModelRow): ManagedModelDefinition {
  const { openrouterModelId, directModelId, ...row } = chineseModelRow
  const chat = (modelId: string) => ({ modelId, endpoints: ['/v1/chat/completions'] as const })
  // The same model can have a different id at each service: deepseek-v4-pro is
  // "deepseek/deepseek-v4-pro-0813" at OpenRouter, keeps its own id at "apimart" and is
  // "deepseek-reasoner" at "deepseek".
  return {
    ...withCommonFields(row),
    lanes: TARN_ACCESS_LANES,
    claude1m: false,
    supportsFastMode: false,
    origin: 'domestic',
    upstream: {
      openrouter: chat(openrouterModelId),
      apimart: chat(row.id),
      [row.family]: chat(directModelId),
    },
  }
}

/**
 * Builds a model that is never offered on "cn", whatever an account enables, because `lanes`
 * leaves that lane out.
 */
function internationalModel(shortForm: InternationalModelRow): ManagedModelDefinition {
  const { openrouterModelId, apimartModelId, ...row } = shortForm
  // The family alone decides the endpoint, fast mode and `claude1m`. A Claude model with a context
  // below one million tokens would therefore get a wrong `claude1m` from this function.
  const claude = row.family === 'claude'
  // A single endpoint ties the model to one engine: Claude models work only with Claude Code, and
  // GPT models only with Codex. OpenCode can use neither, since chat completions is missing.
  const endpoints: readonly TextEndpoint[] = [claude ? '/v1/messages' : '/v1/responses']
  return {
    ...withCommonFields(row),
    lanes: ['global', 'enterprise'],
    claude1m: claude,
    supportsFastMode: !claude,
    origin: 'international',
    upstream: {
      openrouter: { modelId: openrouterModelId, endpoints },
      apimart: { modelId: apimartModelId, endpoints },
    },
  }
}

/**
 * 2^20, which is 48,576 more than `MILLION`. The two aren't interchangeable as context windows.
 */
const MEBI = 1_048_576
const MILLION = 1_000_000
/**
 * Without `as const` the type would be `string[]`, which `inputModalities` doesn't accept. Several
 * rows share these arrays, so they must not be changed in place.
 */
const TEXT = ['text'] as const
const TEXT_AND_IMAGES = ['text', 'image'] as const

/**
 * All four parameters are numbers, so the compiler doesn't notice swapped prices. With costs(100,
 * 10, 125, 500), 1000 uncached input tokens and 1000 output tokens cost 100,000 + 500,000 =
 * 600,000 billionths, or 0.0006 dollars.
 */
function costs(input: number, cachedInput: number, cacheWrite: number, output: number): TokenCosts {
  return { input, cachedInput, cacheWrite, output }
}

/**
 * `TARN_LANE_ENGINE_DEFAULTS` refers to these ids as plain strings. If an id is renamed only here,
 * the compiler reports nothing, and the lane falls back to its first usable light model. The order
 * matters there: an account on "cn" with only glm-5.3-flash and qwen3.8-flash enabled gets
 * glm-5.3-flash, because its row comes first.
 */
export const TARN_MANAGED_MODEL_DEFINITIONS: readonly ManagedModelDefinition[] = [
  internationalModel({
    id: 'gpt-6.2-astra',
    displayName: 'GPT-6.2 Astra',
    family: 'openai',
    tier: 'flagship',
    costCardNanoUsdPerToken: costs(8000, 400, 10_000, 40_000),
    contextWindow: MEBI,
    maxOutputTokens: 128_000,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: { levels: ['low', 'medium', 'high', 'xhigh'], default: 'medium' },
    openrouterModelId: 'openai/gpt-6.2-astra',
    apimartModelId: 'gpt-6.2-astra',
  }),
  internationalModel({
    id: 'gpt-6-luna',
    displayName: 'GPT-6 Luna',
    family: 'openai',
    tier: 'light',
    costCardNanoUsdPerToken: costs(100, 10, 125, 500),
    contextWindow: MEBI,
    maxOutputTokens: 128_000,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: { levels: ['low', 'medium', 'high', 'xhigh'], default: 'medium' },
    openrouterModelId: 'openai/gpt-6-luna',
    apimartModelId: 'gpt-6-luna',
  }),
  domesticChatModel({
    id: 'deepseek-v4-pro',
    displayName: 'DeepSeek V4 Pro',
    family: 'deepseek',
    tier: 'flagship',
    costCardNanoUsdPerToken: costs(1320, 97, 0, 4300),
    contextWindow: MEBI,
    maxOutputTokens: 393_216,
    inputModalities: TEXT,
    reasoning: { levels: ['low', 'high', 'max'], default: 'high' },
    openrouterModelId: 'deepseek/deepseek-v4-pro-0813',
    directModelId: 'deepseek-reasoner',
  }),
  domesticChatModel({
    id: 'deepseek-v4.1-flash',
    displayName: 'DeepSeek V4.1 Flash',
    family: 'deepseek',
    tier: 'light',
    costCardNanoUsdPerToken: costs(300, 6, 0, 1200),
    contextWindow: MEBI,
    maxOutputTokens: 943_718,
    inputModalities: TEXT,
    reasoning: { levels: ['low', 'high', 'max'], default: 'high' },
    openrouterModelId: 'deepseek/deepseek-v4.1-flash-1017',
    directModelId: 'deepseek-chat',
  }),
  domesticChatModel({
    id: 'glm-5.3',
    displayName: 'GLM-5.3',
    family: 'glm',
    tier: 'flagship',
    costCardNanoUsdPerToken: costs(1400, 260, 0, 4400),
    contextWindow: MEBI,
    maxOutputTokens: 131_072,
    inputModalities: TEXT,
    reasoning: { levels: ['low', 'high', 'max'], default: 'high' },
    openrouterModelId: 'z-ai/glm-5.3',
    directModelId: 'glm-5',
  }),
  domesticChatModel({
    id: 'glm-5.3-flash',
    displayName: 'GLM-5.3 Flash',
    family: 'glm',
    tier: 'light',
    costCardNanoUsdPerToken: costs(150, 30, 0, 500),
    contextWindow: MEBI,
    maxOutputTokens: 131_072,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: { levels: ['low', 'high'], default: 'high' },
    openrouterModelId: 'z-ai/glm-5.3-flash',
    directModelId: 'glm-4.5-flash',
  }),
  domesticChatModel({
    id: 'kimi-k3.1-pro',
    displayName: 'Kimi K3.1 Pro',
    family: 'kimi',
    tier: 'flagship',
    enabledByLane: { global: false },
    costCardNanoUsdPerToken: costs(3000, 300, 3000, 20_000),
    contextWindow: MEBI,
    maxOutputTokens: 943_718,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: { levels: ['low', 'high', 'max'], default: 'high' },
    openrouterModelId: 'moonshotai/kimi-k3.1-pro',
    directModelId: 'kimi-k2.5',
  }),
  domesticChatModel({
    id: 'minimax-m3',
    displayName: 'MiniMax M3',
    family: 'minimax',
    tier: 'flagship',
    costCardNanoUsdPerToken: costs(300, 60, 0, 1200),
    contextWindow: MEBI,
    maxOutputTokens: 512_000,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: { levels: ['none', 'high'], default: 'high' },
    openrouterModelId: 'minimax/minimax-m3',
    directModelId: 'MiniMax-M3',
  }),
  domesticChatModel({
    id: 'minimax-m3.1-flash',
    displayName: 'MiniMax M3.1 Flash',
    family: 'minimax',
    tier: 'light',
    enabledByLane: { global: false },
    costCardNanoUsdPerToken: costs(300, 60, 0, 1200),
    contextWindow: MEBI,
    maxOutputTokens: 524_288,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: { levels: ['none', 'high'], default: 'high' },
    openrouterModelId: 'minimax/minimax-m3.1-flash',
    directModelId: 'MiniMax-M3.1-Flash',
  }),
  domesticChatModel({
    id: 'qwen4-max',
    displayName: 'Qwen4 Max',
    family: 'qwen',
    tier: 'flagship',
    costCardNanoUsdPerToken: costs(2000, 250, 2500, 6000),
    contextWindow: MILLION,
    maxOutputTokens: 131_072,
    inputModalities: TEXT,
    reasoning: { levels: ['low', 'medium', 'high'], default: 'medium' },
    openrouterModelId: 'qwen/qwen4-max',
    directModelId: 'qwen-max',
  }),
  domesticChatModel({
    id: 'qwen3.8-flash',
    displayName: 'Qwen3.8 Flash',
    family: 'qwen',
    tier: 'light',
    costCardNanoUsdPerToken: costs(165, 16, 188, 515),
    contextWindow: MILLION,
    maxOutputTokens: 131_072,
    inputModalities: TEXT,
    reasoning: { levels: ['low', 'medium', 'high'], default: 'medium' },
    openrouterModelId: 'qwen/qwen3.8-flash',
    directModelId: 'qwen-flash',
  }),
  internationalModel({
    id: 'claude-sonnet-5-5',
    displayName: 'Claude Sonnet 5.5',
    family: 'claude',
    tier: 'light',
    costCardNanoUsdPerToken: costs(2000, 200, 2500, 10_000),
    contextWindow: MILLION,
    maxOutputTokens: 128_000,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: null,
    openrouterModelId: 'anthropic/claude-sonnet-5.5',
    apimartModelId: 'claude-sonnet-5-5',
  }),
  internationalModel({
    id: 'claude-opus-5-5',
    displayName: 'Claude Opus 5.5',
    family: 'claude',
    tier: 'flagship',
    costCardNanoUsdPerToken: costs(4000, 400, 5000, 20_000),
    contextWindow: MILLION,
    maxOutputTokens: 128_000,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: null,
    openrouterModelId: 'anthropic/claude-opus-5.5',
    apimartModelId: 'claude-opus-5-5',
  }),
  internationalModel({
    id: 'claude-fable-5-2',
    displayName: 'Claude Fable 5.2',
    family: 'claude',
    tier: 'flagship',
    costCardNanoUsdPerToken: costs(8000, 800, 10_000, 40_000),
    contextWindow: MILLION,
    maxOutputTokens: 128_000,
    inputModalities: TEXT_AND_IMAGES,
    reasoning: null,
    openrouterModelId: 'anthropic/claude-fable-5.2',
    apimartModelId: 'claude-fable-5.2',
  }),
]

// The upstreams, which are the outside services that run managed models, and which of them each realm may use.
import type { Realm } from './accessLanes.ts'

export const TARN_MODEL_FAMILIES = ['openai', 'claude', 'deepseek', 'glm', 'kimi', 'qwen', 'minimax'] as const
export type ModelFamily = (typeof TARN_MODEL_FAMILIES)[number]

export const TARN_UPSTREAM_PROVIDERS = [
  'openrouter',
  'apimart',
  'deepseek',
  'glm',
  'qwen',
  'kimi',
  'minimax',
] as const
export type UpstreamProvider = (typeof TARN_UPSTREAM_PROVIDERS)[number]

export const TARN_REALM_TEXT_ENDPOINTS = ['/v1/responses', '/v1/chat/completions', '/v1/messages'] as const
export type TextEndpoint = (typeof TARN_REALM_TEXT_ENDPOINTS)[number]

/** How to reach a model at one of the services. */
export interface UpstreamBinding {
  /** The model's id at this service. */
  modelId: string
  endpoints: readonly TextEndpoint[]
}

export type FamilyUpstreams = Readonly<Partial<Record<ModelFamily, UpstreamProvider>>>

export const TARN_CN_DIRECT_DOMESTIC_PROVIDERS: readonly UpstreamProvider[] = [
  'deepseek',
  'glm',
  'qwen',
  'kimi',
  'minimax',
]

/**
 * The vendor's own service for each model family. The international families, "openai" and "claude", have none here.
 */
export const TARN_CN_DIRECT_UPSTREAM_BY_FAMILY: FamilyUpstreams = {
  deepseek: 'deepseek',
  glm: 'glm',
  qwen: 'qwen',
  kimi: 'kimi',
  minimax: 'minimax',
}

export const TARN_REALM_DEFAULT_UPSTREAM: Readonly<Record<Realm, UpstreamProvider>> = {
  cn: 'openrouter',
  global: 'apimart',
}

/** In the order in which they are tried. */
export const TARN_REALM_UPSTREAMS: Readonly<Record<Realm, readonly UpstreamProvider[]>> = {
  cn: TARN_UPSTREAM_PROVIDERS,
  global: ['apimart'],
}

export const TARN_CN_APIMART_FAMILIES: readonly ModelFamily[] = ['openai', 'claude']

/** The preferred service for each model family. It takes precedence over the order in `TARN_REALM_UPSTREAMS`. */
export const TARN_REALM_FAMILY_UPSTREAM_OVERRIDES: Readonly<Record<Realm, FamilyUpstreams>> = {
  cn: { openai: 'apimart', claude: 'apimart' },
  global: {
    openai: 'apimart',
    claude: 'apimart',
    deepseek: 'apimart',
    glm: 'apimart',
    kimi: 'apimart',
    minimax: 'apimart',
    qwen: 'apimart',
  },
}

/** The base URL of each service. The path of an endpoint, such as "/v1/messages", is appended directly. */
export const TARN_UPSTREAM_BASE_URLS: Readonly<Record<UpstreamProvider, string>> = {
  openrouter: 'https://openrouter.ai/api',
  apimart: 'https://api.apimart.ai',
  deepseek: 'https://api.deepseek.com',
  glm: 'https://open.bigmodel.cn/api/paas',
  qwen: 'https://dashscope.aliyuncs.com/compatible-mode',
  kimi: 'https://api.moonshot.cn',
  minimax: 'https://api.minimaxi.com',
}

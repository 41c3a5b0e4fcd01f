// Remote MCP servers that a computer's agents can connect to. Contains presets for known services, and the rules for
// URLs and names of all connectors.
import { MCP_SERVICE_ADDRESSES, type McpServiceAddresses } from './mcpConnectors/serviceAddresses.ts'

export * from './mcpConnectors/names.ts'
export * from './mcpConnectors/serverUrls.ts'

type McpConnectorCategory = 'popular' | 'developer' | 'productivity' | 'life'

export interface McpConnectorPreset extends McpServiceAddresses {
  /**
   * Id of the preset, such as "supabase". Agents find the connector's tools under a server name that starts with this
   * id: "supabase_connector".
   */
  id: string
  name: string
  /** Presets of the category "popular" are shown first. */
  category: McpConnectorCategory
  description: string
  zhDescription?: string
  /** Whether users must register an OAuth app of their own with the service before they can sign in. */
  requiresOwnApp?: boolean
  /** How to send the API key that the service requires: as a query parameter, or as a bearer token. */
  apiKey?: { kind: 'query'; param: string } | { kind: 'bearer' }
  /** "cn" means that the service is only offered in mainland China. Otherwise, it is offered everywhere. */
  region?: 'cn' | 'global' | 'all'
  /** Hides the preset in all lists. It can still be found by its id. */
  unlisted?: boolean
}

type PresetId = keyof typeof MCP_SERVICE_ADDRESSES
type PresetOptions = Omit<
  McpConnectorPreset,
  'id' | 'name' | 'category' | 'description' | keyof McpServiceAddresses
>

function createPreset(
  id: PresetId,
  name: string,
  category: McpConnectorCategory,
  description: string,
  options: PresetOptions = {},
): McpConnectorPreset {
  return { id, name, category, description, ...MCP_SERVICE_ADDRESSES[id], ...options }
}

const chinaOptions = (zhDescription: string, options: PresetOptions = {}): PresetOptions => ({
  region: 'cn',
  zhDescription,
  ...options,
})
const apiKeyInQuery = (param: string): PresetOptions => ({ apiKey: { kind: 'query', param } })

/** In the order in which lists show them. */
export const MCP_CONNECTOR_PRESETS: readonly McpConnectorPreset[] = [
  createPreset(
    'supabase',
    'Supabase',
    'popular',
    'Query Postgres, manage projects, and deploy Edge Functions.',
  ),
  createPreset('vercel', 'Vercel', 'popular', 'Manage projects and deployments, and read deployment logs.'),
  createPreset(
    'workos',
    'WorkOS',
    'developer',
    'Manage users, organizations, SSO, and AuthKit in your dashboard.',
  ),
  createPreset('convex', 'Convex', 'developer', 'Start Convex apps and get setup and scaling guidance.'),
  createPreset(
    'cloudflare',
    'Cloudflare',
    'developer',
    'Build with Workers, KV, R2, and D1 on your account.',
  ),
  createPreset(
    'slack',
    'Slack',
    'popular',
    'Search, read, and post in your workspace. Needs your own Slack app.',
    {
      requiresOwnApp: true,
    },
  ),
  createPreset('linear', 'Linear', 'popular', 'Find, create, and update issues, projects, and comments.'),
  createPreset('notion', 'Notion', 'popular', 'Search, read, and edit pages and databases.'),
  createPreset('sentry', 'Sentry', 'developer', 'Investigate errors, issues, and releases.'),
  createPreset('stripe', 'Stripe', 'popular', 'Work with customers, payments, and Stripe docs.'),
  createPreset('neon', 'Neon', 'developer', 'Manage serverless Postgres projects and branches.'),
  createPreset('atlassian', 'Atlassian', 'productivity', 'Work with Jira issues and Confluence pages.'),
  createPreset('todoist', 'Todoist', 'productivity', 'Find, add, and complete tasks and projects.'),
  createPreset('posthog', 'PostHog', 'developer', 'Query product analytics, feature flags, and errors.'),
  createPreset('netlify', 'Netlify', 'developer', 'Create, deploy, and manage Netlify sites.'),
  createPreset('railway', 'Railway', 'developer', 'Deploy and manage Railway projects and services.'),
  createPreset('prisma', 'Prisma', 'developer', 'Manage Prisma Postgres databases and backups.'),
  createPreset('huggingface', 'Hugging Face', 'developer', 'Search models, datasets, Spaces, and papers.'),
  createPreset(
    'amap',
    '高德地图',
    'life',
    'Search places, plan routes, check weather, and geocode addresses.',
    chinaOptions('搜索地点、规划路线、查天气，以及地址与坐标互转。', apiKeyInQuery('key')),
  ),
  createPreset(
    'baidu_maps',
    '百度地图',
    'life',
    'Search places, plan routes, and geocode addresses.',
    chinaOptions('搜索地点、规划路线，以及地址与坐标互转。', apiKeyInQuery('ak')),
  ),
  createPreset(
    'tencent_maps',
    '腾讯地图',
    'life',
    'Search places, plan routes, check weather, and geocode addresses.',
    chinaOptions('搜索地点、规划路线、查天气，以及地址与坐标互转。', apiKeyInQuery('key')),
  ),
  createPreset(
    'didi',
    '滴滴出行',
    'life',
    'Estimate fares, book rides, and track drivers. Orders are real.',
    chinaOptions('预估车费、叫车、查看司机位置。订单是真实的。', apiKeyInQuery('key')),
  ),
  createPreset(
    'mcdonalds_cn',
    '麦当劳中国',
    'life',
    'Browse menus and coupons, and place pickup or delivery orders.',
    chinaOptions('查看菜单和优惠券，下到店取餐或外送订单。', { apiKey: { kind: 'bearer' } }),
  ),
  createPreset(
    'luckin',
    '瑞幸咖啡',
    'life',
    'Find stores and drinks, apply coupons, and place pickup orders.',
    chinaOptions('查找门店和饮品、使用优惠券、下自提订单。', { unlisted: true }),
  ),
  createPreset(
    'tencent_docs',
    '腾讯文档',
    'productivity',
    'Create, read, edit, and search Tencent Docs, spreadsheets, slides, and knowledge bases.',
    chinaOptions('扫码或微信/QQ 一键授权，新建、读取、编辑和搜索腾讯文档、表格、幻灯片与知识库。'),
  ),
]

const presetsById: ReadonlyMap<unknown, McpConnectorPreset> = new Map(
  MCP_CONNECTOR_PRESETS.map(each => [each.id, each]),
)

/** Also finds unlisted presets. */
export function findMcpConnectorPreset(id: string | null | undefined): McpConnectorPreset | undefined {
  return presetsById.get(id)
}

export function isMcpConnectorPresetListed(preset: McpConnectorPreset): boolean {
  return preset.unlisted !== true
}

export const MCP_CONNECTOR_CATEGORIES: readonly McpConnectorCategory[] = [
  'popular',
  'developer',
  'productivity',
  'life',
]

/** In mainland China, the category "life" comes first. */
export function mcpConnectorCategoriesForRegion(region: string | undefined): readonly McpConnectorCategory[] {
  if (region !== 'cn') return MCP_CONNECTOR_CATEGORIES
  return ['life', ...MCP_CONNECTOR_CATEGORIES.filter(category => category !== 'life')]
}

const PROVIDERS_WITH_CONNECTORS: ReadonlySet<string> = new Set([
  'claudeAgent',
  'codex',
  'opencode',
  'cursor',
  'grok',
  'droid',
  'omp',
  'antigravity',
])

export function providerSupportsMcpConnectors(provider: string): boolean {
  return PROVIDERS_WITH_CONNECTORS.has(provider)
}

// URLs of the services for which connectors have presets. Check them before each release, because services can change
// them. Write each endpoint as `normalizeMcpConnectorUrl` returns it, because it is compared with the URLs that users
// enter.
export interface McpServiceAddresses {
  url: string
  /** The service's documentation of its MCP server. */
  docsUrl: string
  /** Where users register the OAuth app that the service requires. */
  appSetupUrl?: string
  apiKeyUrl?: string
  /** The website whose icon is shown for the service, if it differs from that of the endpoint. */
  iconHost?: string
  iconUrl?: string
}

/**
 * Returns a placeholder for an endpoint that isn't known. Its domain is reserved and never resolves, so no sign-in is
 * sent to a stranger.
 */
const placeholderUrl = (service: string) => `https://mcp.${service}.example/`

export const MCP_SERVICE_ADDRESSES = {
  supabase: {
    url: 'https://mcp.supabase.com/mcp',
    docsUrl: 'https://supabase.com/docs/guides/getting-started/mcp',
  },
  vercel: { url: 'https://mcp.vercel.com/', docsUrl: 'https://vercel.com/docs/mcp/vercel-mcp' },
  workos: { url: placeholderUrl('workos'), docsUrl: 'https://workos.com/docs' },
  convex: { url: placeholderUrl('convex'), docsUrl: 'https://docs.convex.dev/' },
  cloudflare: {
    url: 'https://bindings.mcp.cloudflare.com/mcp',
    docsUrl: 'https://developers.cloudflare.com/agents/model-context-protocol/',
  },
  slack: {
    url: 'https://mcp.slack.com/mcp',
    docsUrl: 'https://docs.slack.dev/ai/',
    appSetupUrl: 'https://api.slack.com/apps',
  },
  linear: { url: 'https://mcp.linear.app/mcp', docsUrl: 'https://linear.app/docs/mcp' },
  notion: { url: 'https://mcp.notion.com/mcp', docsUrl: 'https://developers.notion.com/docs/mcp' },
  sentry: { url: 'https://mcp.sentry.dev/mcp', docsUrl: 'https://docs.sentry.io/product/sentry-mcp/' },
  stripe: { url: 'https://mcp.stripe.com/', docsUrl: 'https://docs.stripe.com/mcp' },
  neon: { url: 'https://mcp.neon.tech/mcp', docsUrl: 'https://neon.com/docs/ai/neon-mcp-server' },
  atlassian: {
    url: 'https://mcp.atlassian.com/v1/mcp',
    docsUrl: 'https://www.atlassian.com/platform/remote-mcp-server',
  },
  todoist: { url: 'https://ai.todoist.net/mcp', docsUrl: 'https://developer.todoist.com/' },
  posthog: { url: 'https://mcp.posthog.com/mcp', docsUrl: 'https://posthog.com/docs/model-context-protocol' },
  netlify: { url: 'https://netlify-mcp.netlify.app/mcp', docsUrl: 'https://docs.netlify.com/' },
  railway: { url: placeholderUrl('railway'), docsUrl: 'https://docs.railway.com/' },
  prisma: { url: 'https://mcp.prisma.io/mcp', docsUrl: 'https://www.prisma.io/docs' },
  huggingface: { url: 'https://huggingface.co/mcp', docsUrl: 'https://huggingface.co/settings/mcp' },
  amap: {
    url: 'https://mcp.amap.com/mcp',
    docsUrl: 'https://lbs.amap.com/api/mcp-server/summary',
    apiKeyUrl: 'https://console.amap.com/dev/key/app',
    iconUrl: 'https://www.amap.com/favicon.ico',
  },
  baidu_maps: {
    url: 'https://mcp.map.baidu.com/mcp',
    docsUrl: 'https://lbsyun.baidu.com/',
    apiKeyUrl: 'https://lbsyun.baidu.com/apiconsole/key',
    iconUrl: 'https://map.baidu.com/favicon.ico',
  },
  tencent_maps: {
    url: 'https://mcp.map.qq.com/mcp',
    docsUrl: 'https://lbs.qq.com/',
    apiKeyUrl: 'https://lbs.qq.com/dev/console/application/mine',
    iconUrl: 'https://map.qq.com/favicon.ico',
  },
  didi: {
    url: 'https://mcp.didichuxing.com/mcp-servers',
    docsUrl: 'https://mcp.didichuxing.com/',
    apiKeyUrl: 'https://mcp.didichuxing.com/',
    iconHost: 'www.didiglobal.com',
    iconUrl: 'https://www.didiglobal.com/favicon.ico',
  },
  mcdonalds_cn: {
    url: 'https://mcp.mcd.cn/',
    docsUrl: 'https://open.mcd.cn/mcp',
    apiKeyUrl: 'https://open.mcd.cn/mcp',
    iconHost: 'www.mcdonalds.com.cn',
    iconUrl: 'https://www.mcdonalds.com.cn/favicon.ico',
  },
  luckin: {
    url: placeholderUrl('luckin'),
    docsUrl: 'https://www.lkcoffee.com/',
    iconHost: 'www.lkcoffee.com',
  },
  tencent_docs: {
    url: 'https://docs.qq.com/openapi/mcp',
    docsUrl: 'https://docs.qq.com/',
    iconHost: 'docs.qq.com',
    iconUrl: 'https://docs.qq.com/favicon.ico',
  },
} as const satisfies Readonly<Record<string, McpServiceAddresses>>

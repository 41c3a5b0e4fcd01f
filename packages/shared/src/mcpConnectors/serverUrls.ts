// The address of a server that somebody types, and the key that may stand in it.
export const MCP_CONNECTOR_MAX_URL_LENGTH = 2048
export const MCP_CONNECTOR_EXAMPLE_URL = 'https://mcp.example.com/mcp'

const KEY_PARAMS: ReadonlySet<string> = new Set(['key', 'ak', 'api_key', 'apikey', 'token', 'access_token'])

type McpConnectorUrlCheck = { ok: true; url: string } | { ok: false; reason: string }

/** The same server always has the same address afterwards. */
export function normalizeMcpConnectorUrl(userInput: string): McpConnectorUrlCheck {
  const text = userInput.trim()
  if (!text) return invalidUrl('Enter the server URL.')
  if (text.length > MCP_CONNECTOR_MAX_URL_LENGTH) return invalidUrl('The URL is too long.')
  const url = parseUrl(text)
  if (!url) return invalidUrl(`Enter a full URL, like ${MCP_CONNECTOR_EXAMPLE_URL}.`)
  if (url.protocol !== 'https:') return invalidUrl('The URL must start with https://.')
  if (url.username || url.password) return invalidUrl('Remove the user name or password from the URL.')
  // Names of one's own network, which mean another machine elsewhere.
  if (!url.hostname.includes('.')) return invalidUrl("Use the server's public address.")
  url.hash = ''
  return { ok: true, url: url.href }
}

const invalidUrl = (reason: string): McpConnectorUrlCheck => ({ ok: false, reason })

function parseUrl(text: string): URL | null {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

interface McpConnectorUrlApiKey {
  /** As it was written. */
  param: string
  value: string
}

/** Takes the key out of an address's query. Throws when the address doesn't parse. */
export function splitMcpConnectorUrlApiKey(address: string): {
  url: string
  apiKey: McpConnectorUrlApiKey | null
} {
  const url = new URL(address)
  for (const [param, written] of url.searchParams) {
    const value = written.trim()
    if (!value || !KEY_PARAMS.has(param.toLowerCase())) continue
    url.searchParams.delete(param)
    return { url: url.href, apiKey: { param, value } }
  }
  return { url: address, apiKey: null }
}

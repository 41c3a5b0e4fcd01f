// Checks the server URLs that users enter, and removes API keys from them.
export const MCP_CONNECTOR_MAX_URL_LENGTH = 2048
export const MCP_CONNECTOR_EXAMPLE_URL = 'https://mcp.example.com/mcp'

const KEY_PARAMS: ReadonlySet<string> = new Set(['key', 'ak', 'api_key', 'apikey', 'token', 'access_token'])

type NormalizedUrlResult = { ok: true; url: string } | { ok: false; reason: string }

/**
 * Checks a URL that the user has entered. Returns the normalized URL, which is the same for every spelling of an
 * address, or the reason why the URL is rejected.
 */
export function normalizeMcpConnectorUrl(userInput: string): NormalizedUrlResult {
  const text = userInput.trim()
  if (!text) return invalidUrl('Enter the server URL.')
  if (text.length > MCP_CONNECTOR_MAX_URL_LENGTH) return invalidUrl('The URL is too long.')
  const url = parseUrl(text)
  if (!url) return invalidUrl(`Enter a full URL, like ${MCP_CONNECTOR_EXAMPLE_URL}.`)
  if (url.protocol !== 'https:') return invalidUrl('The URL must start with https://.')
  if (url.username || url.password) return invalidUrl('Remove the user name or password from the URL.')
  // A host name without a dot only works in the user's own network. In another network, it may refer to another
  // machine.
  if (!url.hostname.includes('.')) return invalidUrl("Use the server's public address.")
  url.hash = ''
  return { ok: true, url: url.href }
}

const invalidUrl = (reason: string): NormalizedUrlResult => ({ ok: false, reason })

function parseUrl(text: string): URL | null {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

interface McpConnectorUrlApiKey {
  /** Spelled as in the URL. */
  param: string
  value: string
}

/** Removes the API key from the query of a URL. Throws if the URL is invalid. */
export function splitMcpConnectorUrlApiKey(urlWithOptionalKey: string): {
  url: string
  apiKey: McpConnectorUrlApiKey | null
} {
  const url = new URL(urlWithOptionalKey)
  for (const [param, rawValue] of url.searchParams) {
    const value = rawValue.trim()
    if (!value || !KEY_PARAMS.has(param.toLowerCase())) continue
    url.searchParams.delete(param)
    return { url: url.href, apiKey: { param, value } }
  }
  return { url: urlWithOptionalKey, apiKey: null }
}

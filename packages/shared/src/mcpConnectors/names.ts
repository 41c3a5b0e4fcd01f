// Names of connectors: for users, for the agents that use their tools, and for mentions in messages.
export const MCP_CONNECTOR_MAX_NAME_LENGTH = 60
export const MCP_CONNECTOR_SERVER_NAME_SUFFIX = '_connector'
export const MCP_CONNECTOR_MENTION_PATH_PREFIX = 'connector://'

const MAX_SLUG_LENGTH = 24

/** The default name of a connector. Throws if the URL is invalid. */
export function defaultMcpConnectorName(url: string): string {
  return new URL(url).hostname.replace(/^(?:mcp|api|www)\./, '').slice(0, MCP_CONNECTOR_MAX_NAME_LENGTH)
}

/**
 * Converts the name of a connector to the first part of its server name: "My notes" → "my_notes". The result never
 * begins with "tarn", which is reserved for Tarn's own servers.
 */
export function mcpConnectorSlug(name: string): string {
  const plain = name
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
  const candidate = /^[a-z]/.test(plain) ? plain : trimTrailingUnderscore(`mcp_${plain}`)
  const slug = candidate.startsWith('tarn') ? `custom_${candidate}` : candidate
  return trimTrailingUnderscore(slug.slice(0, MAX_SLUG_LENGTH))
}

const trimTrailingUnderscore = (slug: string) => slug.replace(/_$/, '')

/** The server name under which agents find the tools of a connector. */
export function mcpConnectorServerName(presetIdOrSlug: string): string {
  return presetIdOrSlug + MCP_CONNECTOR_SERVER_NAME_SUFFIX
}

// ---- Mentions

export function mcpConnectorMentionPath(serverName: string): string {
  return MCP_CONNECTOR_MENTION_PATH_PREFIX + serverName
}

export function isMcpConnectorMentionPath(path: string): boolean {
  return path.startsWith(MCP_CONNECTOR_MENTION_PATH_PREFIX)
}

/** Returns null if an agent couldn't call a server by this name. */
export function serverNameFromMcpConnectorMentionPath(path: string): string | null {
  return /^connector:\/\/([a-z][a-z0-9_]*)$/.exec(path)?.[1] ?? null
}

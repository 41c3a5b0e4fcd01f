// What a connector is called: by people, by the agents that use its tools, and in a message that points at it.
export const MCP_CONNECTOR_MAX_NAME_LENGTH = 60
export const MCP_CONNECTOR_SERVER_NAME_SUFFIX = '_connector'
export const MCP_CONNECTOR_MENTION_PATH_PREFIX = 'connector://'

const MAX_SLUG_LENGTH = 24

/** The name of a connector that was given none. Throws when the address doesn't parse. */
export function defaultMcpConnectorName(url: string): string {
  return new URL(url).hostname.replace(/^(?:mcp|api|www)\./, '').slice(0, MCP_CONNECTOR_MAX_NAME_LENGTH)
}

/** For the server's name, from a name in any script. None begins with "tarn": those servers are the product's own. */
export function mcpConnectorSlug(name: string): string {
  const plain = name
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
  const named = /^[a-z]/.test(plain) ? plain : trimTrailingUnderscore(`mcp_${plain}`)
  const own = named.startsWith('tarn') ? `custom_${named}` : named
  return trimTrailingUnderscore(own.slice(0, MAX_SLUG_LENGTH))
}

const trimTrailingUnderscore = (slug: string) => slug.replace(/_$/, '')

/** The name under which agents find the tools of a preset or of a slug. */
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

/** Null when an agent could not call a server by it. */
export function serverNameFromMcpConnectorMentionPath(path: string): string | null {
  return /^connector:\/\/([a-z][a-z0-9_]*)$/.exec(path)?.[1] ?? null
}

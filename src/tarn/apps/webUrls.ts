// Checks URLs that come with apps and plugins, and removes API keys from them. Only http and https URLs are accepted,
// because others could open anything on the phone.
import {
  defaultMcpConnectorName,
  MCP_CONNECTOR_MAX_NAME_LENGTH,
  splitMcpConnectorUrlApiKey,
} from '@tarn/shared/mcpConnectors'
import type { AppLink } from './appsListingTypes'

/** Returns the trimmed URL, or null for anything but an http or https URL. */
export function httpUrlOrNull(text: string | null | undefined): string | null {
  const url = text?.trim()
  return url && /^https?:\/\//i.test(url) ? url : null
}

/** Returns a link for each valid URL, in the given order. */
export function createAppLinks(urls: { [Label in AppLink['label']]?: string | undefined }): AppLink[] {
  const links: AppLink[] = []
  for (const label in urls) {
    const url = httpUrlOrNull(urls[label as AppLink['label']])
    if (url) links.push({ label: label as AppLink['label'], url })
  }
  return links
}

/** Extracts the host from simple URLs, which most are. Parsing every URL would be slow on phones. */
const SIMPLE_HTTPS_URL = /^https:\/\/(?:mcp\.|api\.|www\.)?((?:[a-z\d-]+\.)+[a-z]{2,})(?:\/|$)/

/**
 * Returns the host of a URL without prefixes such as "api.": "https://api.linear.app/mcp" → "linear.app". The app shows
 * the icon of this website.
 */
export function hostOf(rawUrl: string | null | undefined): string | null {
  const url = httpUrlOrNull(rawUrl)
  if (!url) return null
  const host = SIMPLE_HTTPS_URL.exec(url)?.[1]
  if (host && host.length <= MCP_CONNECTOR_MAX_NAME_LENGTH) return host
  try {
    return defaultMcpConnectorName(url)
  } catch {
    return null
  }
}

/** Removes all API keys that a user has typed into the URL, so that it can be displayed. */
export function withoutApiKey(url: string): string {
  try {
    let split = splitMcpConnectorUrlApiKey(url)
    while (split.apiKey) split = splitMcpConnectorUrlApiKey(split.url)
    return split.url
  } catch {
    return url
  }
}

/**
 * Whether a URL that the user is typing contains a password, a token or an API key. "https://" may still be missing.
 */
export function hasSecretInUrl(typedUrl: string): boolean {
  const text = typedUrl.trim()
  const url = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : `https://${text}`
  try {
    const { protocol, username, password } = new URL(url)
    // Git servers accept a token as the user name. With SSH, the user name is public, usually "git".
    const isUserNameSecret = username !== '' && /^https?:$/.test(protocol)
    return isUserNameSecret || password !== '' || splitMcpConnectorUrlApiKey(url).apiKey !== null
  } catch {
    return false
  }
}

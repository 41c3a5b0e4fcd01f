// Addresses that come with listings. Only web addresses are kept: others could open anything on the phone.
import {
  defaultMcpConnectorName,
  MCP_CONNECTOR_MAX_NAME_LENGTH,
  splitMcpConnectorUrlApiKey,
} from '@tarn/shared/mcpConnectors'
import type { AppLink } from './records'

/** Trimmed; null for anything but a web address. */
export function parseWebUrl(text: string | null | undefined): string | null {
  const url = text?.trim()
  return url && /^https?:\/\//i.test(url) ? url : null
}

/** Those that are there, in this order. */
export function createAppLinks(urls: { [Label in AppLink['label']]?: string | undefined }): AppLink[] {
  const links: AppLink[] = []
  for (const label in urls) {
    const url = parseWebUrl(urls[label as AppLink['label']])
    if (url) links.push({ label: label as AppLink['label'], url })
  }
  return links
}

/** Nearly every address is so plain that it needs no reading, which is slow on phones. */
const SIMPLE_HTTPS_URL = /^https:\/\/(?:mcp\.|api\.|www\.)?((?:[a-z\d-]+\.)+[a-z]{2,})(?:\/|$)/

/** The site whose icon stands for an address. */
export function hostOf(text: string | null | undefined): string | null {
  const url = parseWebUrl(text)
  if (!url) return null
  const host = SIMPLE_HTTPS_URL.exec(url)?.[1]
  if (host && host.length <= MCP_CONNECTOR_MAX_NAME_LENGTH) return host
  try {
    return defaultMcpConnectorName(url)
  } catch {
    return null
  }
}

/** An address as it may be shown: the keys that somebody typed into it are nobody else's business. */
export function withoutApiKey(url: string): string {
  try {
    let split = splitMcpConnectorUrlApiKey(url)
    while (split.apiKey) split = splitMcpConnectorUrlApiKey(split.url)
    return split.url
  } catch {
    return url
  }
}

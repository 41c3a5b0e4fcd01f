// Addresses that come with listings. Only web addresses are kept: others could open anything on the phone.
import { defaultMcpConnectorName, splitMcpConnectorUrlApiKey } from '@tarn/shared/mcpConnectors'
import type { AppLink } from './records'

/** Trimmed; null for anything but a web address. */
export function webUrl(text: string | null | undefined): string | null {
  const url = text?.trim()
  return url && /^https?:\/\//i.test(url) ? url : null
}

export function webLinks(given: { [Label in AppLink['label']]?: string | undefined }): AppLink[] {
  const links: AppLink[] = []
  for (const [label, text] of Object.entries(given)) {
    const url = webUrl(text)
    if (url) links.push({ label: label as AppLink['label'], url })
  }
  return links
}

const hosts = new Map<string, string | null>()
const MOST_HOSTS = 500

/** The site whose icon stands for an address. Reading addresses is slow on phones, and the same ones come again. */
export function hostOf(text: string | null | undefined): string | null {
  const url = webUrl(text)
  if (!url) return null
  const known = hosts.get(url)
  if (known !== undefined) return known
  const host = readHost(url)
  if (hosts.size >= MOST_HOSTS) hosts.clear()
  hosts.set(url, host)
  return host
}

function readHost(url: string): string | null {
  try {
    return defaultMcpConnectorName(url)
  } catch {
    return null
  }
}

/** An address as it may be shown: the key that somebody typed into it is nobody else's business. */
export function withoutKey(address: string): string {
  try {
    return splitMcpConnectorUrlApiKey(address).url
  } catch {
    return address
  }
}

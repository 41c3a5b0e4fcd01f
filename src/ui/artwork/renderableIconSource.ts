// Checks whether a URL returns an image that the phone can render, before an image view loads it.
import { useEffect, useState } from 'react'
import { downloadedIconUri, MAX_ICON_BYTES } from '@/platform/iconDownload'

export interface IconImageSource {
  uri: string
  headers?: Record<string, string>
}

export const ICON_PROBE_TIMEOUT_MS = 4000
export const ICON_PROBE_FAILURE_TTL_MS = 30000

/** Markup is detected in this many bytes at the beginning. */
const MARKUP_CHECK_BYTES = 256
const MAX_PROBES = 256

const LOCAL_URI = /^(?:(?:file|content|asset):\/\/|data:image\/(?!svg\+xml))/i
const SVG_URI = /\.svg(?:[?#]|$)|^data:image\/svg\+xml/i
const MARKUP_START = /^(?:<svg|<\?xml|<!doctype|<html)/

export function isUnsupportedIconUri(iconUri: string): boolean {
  const address = iconUri.trim()
  return address === '' || SVG_URI.test(address)
}

interface Probe {
  /** The URI under which the image can be shown. Null if it can't be rendered. */
  drawableUri: Promise<string | null>
  /** When a failed probe may be repeated. Not set while the probe runs or after it has succeeded. */
  expires?: number
}

const probes = new Map<string, Probe>()

function probeWithCache(key: string, source: IconImageSource): Promise<string | null> {
  const cachedProbe = probes.get(key)
  if (cachedProbe && (cachedProbe.expires === undefined || cachedProbe.expires > Date.now()))
    return cachedProbe.drawableUri
  const newProbe: Probe = {
    drawableUri: probeRemoteIcon(source).then(drawableUri => {
      if (drawableUri === null) newProbe.expires = Date.now() + ICON_PROBE_FAILURE_TTL_MS
      return drawableUri
    }),
  }
  probes.delete(key)
  probes.set(key, newProbe)
  for (const oldest of probes.keys()) {
    if (probes.size <= MAX_PROBES) break
    probes.delete(oldest)
  }
  return newProbe.drawableUri
}

async function readFirstBytes(response: Response): Promise<Uint8Array<ArrayBuffer>> {
  const reader = response.body?.getReader()
  const bytes = new Uint8Array(MAX_ICON_BYTES)
  let length = 0
  while (reader && length < MAX_ICON_BYTES) {
    const { done, value } = await reader.read()
    if (done) break
    const part = value.subarray(0, MAX_ICON_BYTES - length)
    bytes.set(part, length)
    length += part.length
  }
  return bytes.subarray(0, length)
}

/** Returns the URI under which the image can be shown, or null if the phone can't render it. */
export async function probeRemoteIcon({ uri, headers }: IconImageSource): Promise<string | null> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), ICON_PROBE_TIMEOUT_MS)
  try {
    const response = await fetch(uri, { headers, signal: abort.signal })
    const type = (response.headers.get('content-type') ?? '').trim().toLowerCase()
    const isRaster =
      type === '' ||
      (!type.includes('svg') && (type.startsWith('image/') || type.startsWith('application/octet-stream')))
    if (!response.ok || !isRaster || response.headers.get('content-length')?.trim() === '0') return null
    const bytes = await readFirstBytes(response)
    const start = String.fromCharCode(...bytes.subarray(0, MARKUP_CHECK_BYTES))
    if (bytes.length === 0 || MARKUP_START.test(start.trimStart().toLowerCase())) return null
    return await downloadedIconUri(uri, bytes)
  } catch {
    return null
  } finally {
    clearTimeout(timer)
    // Cancels the rest of the download.
    abort.abort()
  }
}

/** Returns the source once it's known to be an image that the phone can render, and undefined until then. */
export function useIconSource(unverifiedSource: IconImageSource | undefined): IconImageSource | undefined {
  const uri = unverifiedSource?.uri.trim() ?? ''
  const headers = unverifiedSource?.headers
  const supported = !isUnsupportedIconUri(uri)
  const local = LOCAL_URI.test(uri)
  const key = `${uri}\n${headers?.Authorization ?? ''}`
  const [drawable, setDrawable] = useState<{ key: string; uri: string }>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` covers everything that distinguishes one probe from another
  useEffect(() => {
    if (!supported || local) return
    let waiting = true
    void probeWithCache(key, { uri, headers }).then(drawableUri => {
      if (waiting && drawableUri !== null) setDrawable({ key, uri: drawableUri })
    })
    return () => {
      waiting = false
    }
  }, [key, supported, local])

  const shownUri = local ? uri : drawable?.key === key ? drawable.uri : undefined
  return supported && shownUri !== undefined ? { uri: shownUri, ...(headers && { headers }) } : undefined
}

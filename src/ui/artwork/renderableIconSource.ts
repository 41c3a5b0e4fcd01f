// Checks whether a URL returns an image that the phone can render, before an image view loads it.
import { useEffect, useState } from 'react'

export interface IconImageSource {
  uri: string
  headers?: Record<string, string>
}

export const ICON_PROBE_TIMEOUT_MS = 4000
export const ICON_PROBE_FAILURE_TTL_MS = 30000

/** Number of bytes that are loaded for the check. They are enough to distinguish an image from markup. */
const PROBE_BYTES = 256
const MAX_PROBES = 256

const LOCAL_URI = /^(?:(?:file|content|asset):\/\/|data:image\/(?!svg\+xml))/i
const SVG_URI = /\.svg(?:[?#]|$)|^data:image\/svg\+xml/i
const MARKUP_START = /^(?:<svg|<\?xml|<!doctype|<html)/

export function isUnsupportedIconUri(iconUri: string): boolean {
  const address = iconUri.trim()
  return address === '' || SVG_URI.test(address)
}

interface Probe {
  drawable: Promise<boolean>
  /** When a failed probe may be repeated. Not set while the probe runs or after it has succeeded. */
  expires?: number
}

const probes = new Map<string, Probe>()

function probeWithCache(key: string, source: IconImageSource): Promise<boolean> {
  const cachedProbe = probes.get(key)
  if (cachedProbe && (cachedProbe.expires === undefined || cachedProbe.expires > Date.now()))
    return cachedProbe.drawable
  const newProbe: Probe = {
    drawable: probeRemoteIcon(source).then(drawable => {
      if (!drawable) newProbe.expires = Date.now() + ICON_PROBE_FAILURE_TTL_MS
      return drawable
    }),
  }
  probes.delete(key)
  probes.set(key, newProbe)
  for (const oldest of probes.keys()) {
    if (probes.size <= MAX_PROBES) break
    probes.delete(oldest)
  }
  return newProbe.drawable
}

async function readFirstBytes(response: Response): Promise<Uint8Array> {
  const reader = response.body?.getReader()
  const bytes = new Uint8Array(PROBE_BYTES)
  let length = 0
  while (reader && length < PROBE_BYTES) {
    const { done, value } = await reader.read()
    if (done) break
    const part = value.subarray(0, PROBE_BYTES - length)
    bytes.set(part, length)
    length += part.length
  }
  return bytes.subarray(0, length)
}

export async function probeRemoteIcon({ uri, headers }: IconImageSource): Promise<boolean> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), ICON_PROBE_TIMEOUT_MS)
  try {
    const response = await fetch(uri, { headers, signal: abort.signal })
    const type = (response.headers.get('content-type') ?? '').trim().toLowerCase()
    const isRaster =
      type === '' ||
      (!type.includes('svg') && (type.startsWith('image/') || type.startsWith('application/octet-stream')))
    if (!response.ok || !isRaster || response.headers.get('content-length')?.trim() === '0') return false
    const bytes = await readFirstBytes(response)
    return (
      bytes.length > 0 &&
      !MARKUP_START.test(
        String.fromCharCode(...bytes)
          .trimStart()
          .toLowerCase(),
      )
    )
  } catch {
    return false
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
  const [drawableKey, setDrawableKey] = useState<string>()

  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` covers everything that distinguishes one probe from another
  useEffect(() => {
    if (!supported || local) return
    let waiting = true
    void probeWithCache(key, { uri, headers }).then(drawable => {
      if (waiting && drawable) setDrawableKey(key)
    })
    return () => {
      waiting = false
    }
  }, [key, supported, local])

  return supported && (local || drawableKey === key) ? { uri, ...(headers && { headers }) } : undefined
}

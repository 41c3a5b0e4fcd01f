// Reads the sign-in code that a computer shows, however it came to the phone: as a link, or as address and code.
import { TarnRpcError } from '../link/failures'

export interface PairingLink {
  /** "http://192.168.1.20:4870" */
  origin: string
  /** Good for one sign-in. */
  credential: string
}

const invalidCodeError = () => new TarnRpcError("That is not Tarn's sign-in code.")

export function parsePairingLink(linkText: string): PairingLink {
  const cleaned = clean(linkText)
  const words = cleaned.split(/\s+/)
  const link = words.length === 2 ? parseAddressAndCode(words[0], words[1]) : parseLink(cleaned)
  if (!link?.credential) throw invalidCodeError()
  return link
}

/** Whether the phone opened the app for this link so that it signs in. */
export function isTarnPairUrl(text: string): boolean {
  return /^tarn:\/\/pair(?:$|[/?#])/i.test(text.trim())
}

function parseAddressAndCode(address = '', credential = ''): PairingLink | null {
  const parts = splitUrl(address)
  if (!parts || !isHttpScheme(parts.scheme)) return null
  if (!/^\/*$/.test(parts.path) || parts.query || parts.fragment) return null
  return { origin: normalizeOrigin(`${parts.scheme}://${parts.authority}`), credential }
}

function parseLink(text: string): PairingLink | null {
  const parts = splitUrl(text)
  if (!parts) return null
  const { scheme, authority, path, query, fragment } = parts
  const credential = extractParam(fragment, 'token') ?? extractParam(query, 'token') ?? ''
  if (scheme === 'tarn') {
    const origin = extractParam(query, 'origin') ?? extractParam(fragment, 'origin')
    if (authority.toLowerCase() !== 'pair' || !/^\/*$/.test(path) || !origin) return null
    return { origin: normalizeOrigin(origin), credential }
  }
  if (!isHttpScheme(scheme) || !/^\/pair\/*$/.test(path)) return null
  return { origin: normalizeOrigin(`${scheme}://${authority}`), credential }
}

function isHttpScheme(scheme: string): boolean {
  return scheme === 'http' || scheme === 'https'
}

/** Messengers put invisible characters into what they pass on. */
function clean(text: string): string {
  return text.replace(/\u200B|\u200C|\u200D|\uFEFF/g, '').trim()
}

interface UrlParts {
  scheme: string
  authority: string
  path: string
  query: string
  fragment: string
}

function splitUrl(text: string): UrlParts | null {
  const [, scheme, authority = '', path = '', query = '', fragment = ''] =
    /^([a-z][a-z\d+.-]*):\/\/([^/?#\r\n]*)([^?#\r\n]*)(?:\?([^#\r\n]*))?(?:#(.*))?$/i.exec(text) ?? []
  return scheme ? { scheme: scheme.toLowerCase(), authority, path, query, fragment } : null
}

function normalizeOrigin(text: string): string {
  const address = clean(text)
  if (!isHttpScheme(splitUrl(address)?.scheme ?? '')) throw invalidCodeError()
  try {
    const { origin, hostname } = new URL(address)
    if (hostname) return origin
  } catch {
    // Said below.
  }
  throw invalidCodeError()
}

/** The first parameter of this name decides; null when it is absent or empty. */
function extractParam(parameters: string, name: string): string | null {
  for (const piece of parameters.replace(/^[?#]/, '').split('&')) {
    const equals = piece.indexOf('=')
    if (equals < 0 || decodeFormComponent(piece.slice(0, equals)) !== name) continue
    return decodeFormComponent(piece.slice(equals + 1)) || null
  }
  return null
}

function decodeFormComponent(text: string): string {
  try {
    return decodeURIComponent(text.replace(/\+/g, ' '))
  } catch {
    return text
  }
}

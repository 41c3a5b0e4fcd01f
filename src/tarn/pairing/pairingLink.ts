// Parses the sign-in code that a computer shows. The user may bring it as a link, or as an address and a code.
import { TarnRpcError } from '../link/requestErrors'

export interface PairingLink {
  /** For example "http://192.168.1.20:4870". */
  origin: string
  /** Can be used for one sign-in. */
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

/** Whether the text is a link with which the system opens the app in order to pair the phone. */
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

/** Messaging apps insert invisible characters into links. */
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
    // Handled below, like a URL without a host.
  }
  throw invalidCodeError()
}

/** Returns the first parameter with this name; null if it is missing or empty. */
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

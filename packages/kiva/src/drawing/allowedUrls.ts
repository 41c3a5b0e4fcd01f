// Decides which URLs from a diagram may appear in the drawing.
import type { DiagramHyperlink, RenderOptions } from '../contract/options.ts'
import { decodeEntities } from '../reading/entityReferences.ts'
import { CONTROL_CHARS, escapeXml } from './escapeXml.ts'

/** The URL that replaces a refused one. */
export const BLANK_URL = 'about:blank'

const DEFAULT_LINK_SCHEMES = ['http', 'https', 'mailto', 'tel']
const DEFAULT_IMAGE_SCHEMES = ['http', 'https']

/** How many times a URL is decoded, because encodings can be nested. URLs that need more rounds are refused. */
const MAX_DECODING_ROUNDS = 32

// biome-ignore lint/suspicious/noControlCharactersInRegex: these characters can hide a scheme
const HIDDEN_CHARS = /[\0-\x1f\x7f-\x9f\u2000-\u200d\ufeff\ud800-\udfff\ufffe\uffff]/gu
const NUMERIC_REFERENCE = /&#(\w+);?/g
const NAMED_WHITESPACE = /&(?:newline|tab);/gi
const ESCAPED_WHITESPACE = /(?:\\|%5[cC])(?:[nrt]|%6[eE]|%7[24])/g

/**
 * Removes encodings from a URL that hide its scheme from people but not from browsers, as in "java&#115;cript:". With
 * `decode`, also decodes "%" sequences. Returns undefined if `MAX_DECODING_ROUNDS` aren't enough.
 */
function sanitizeUrlPart(url: string, decode: boolean): string | undefined {
  let text = url.trim()
  if (decode) text = safeDecodeUri(text)
  for (let round = 0; round < MAX_DECODING_ROUNDS; round++) {
    text = text
      .replace(HIDDEN_CHARS, '')
      .replace(NUMERIC_REFERENCE, (_, number) => String.fromCharCode(Number(number)))
      .replace(NAMED_WHITESPACE, '')
      .replace(HIDDEN_CHARS, '')
      .replace(ESCAPED_WHITESPACE, '')
      .trim()
    if (decode) text = safeDecodeUri(text)
    const isSettled = [HIDDEN_CHARS, NUMERIC_REFERENCE, NAMED_WHITESPACE, ESCAPED_WHITESPACE].every(
      disguise => text.search(disguise) < 0,
    )
    if (isSettled) return text
  }
  return undefined
}

function safeDecodeUri(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/**
 * Returns the URL without hidden characters, or `BLANK_URL` if it could run a script or contains its own data. Doesn't
 * check whether the options allow its scheme (see `linkHref`).
 */
export function sanitizeUrl(url: string | undefined): string {
  if (!url) return BLANK_URL
  const decoded = sanitizeUrlPart(url, true)
  const plain = sanitizeUrlPart(url, false)
  if (!decoded || !plain) return BLANK_URL
  if (/^[./]/.test(decoded)) return plain
  const start = decoded.trimStart()
  const colon = Math.max(indexAfterLast(start, ':'), indexAfterLast(start, '&colon;'))
  if (colon === 0) return plain
  const scheme = start.slice(0, colon).toLowerCase().trim()
  if (/^\W*(?:javascript|data|vbscript)/.test(scheme)) return BLANK_URL
  const prepared = plain.trimStart().replace(/\\/g, '/')
  const namesHost = scheme.includes('://') || start.startsWith('//', colon)
  if (scheme === 'mailto:' || namesHost) return prepared
  return scheme === 'http:' || scheme === 'https:' ? normalizeUrl(prepared) : prepared
}

function indexAfterLast(text: string, mark: string): number {
  const at = text.lastIndexOf(mark)
  return at < 0 ? 0 : at + mark.length
}

function normalizeUrl(url: string): string {
  try {
    return new URL(url).href
  } catch {
    return BLANK_URL
  }
}

/** Decodes the entity references in a URL from a diagram, and then sanitizes the URL. */
export function decodeAndSanitizeUrl(url: string): string {
  return sanitizeUrl(decodeEntities(url))
}

/**
 * Whether the URL's scheme is in the list. URLs without a scheme are allowed, unless they start with two slashes, which
 * lead to another site.
 */
function schemeAllowed(url: string, schemes: readonly string[]): boolean {
  if (/^[\\/]{2}/.test(url)) return false
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(url)?.[1]
  return scheme === undefined || schemes.includes(scheme.toLowerCase())
}

function urlIfAllowed(url: string, schemes: readonly string[]): string | undefined {
  const cleaned = sanitizeUrlPart(url, true)
  if (cleaned === undefined) return undefined
  return schemeAllowed(url, schemes) && schemeAllowed(cleaned, schemes) ? url : undefined
}

/** Returns the URL unchanged if the options allow the link, otherwise undefined. */
export function linkHref(untrustedUrl: string, { links, linkSchemes }: RenderOptions): string | undefined {
  return links === false ? undefined : urlIfAllowed(untrustedUrl, linkSchemes ?? DEFAULT_LINK_SCHEMES)
}

export function imageHref(untrustedUrl: string, { images, imageSchemes }: RenderOptions): string | undefined {
  return images === false ? undefined : urlIfAllowed(untrustedUrl, imageSchemes ?? DEFAULT_IMAGE_SCHEMES)
}

/** Wraps `content` in a link and records the link in `links`. Returns `content` unchanged if the link isn't allowed. */
export function wrapLink(
  content: string,
  url: string,
  id: string,
  links: DiagramHyperlink[],
  options: RenderOptions,
  extraAttrs = '',
): string {
  const href = linkHref(url, options)
  if (href === undefined) return content
  links.push({ id, href, internal: false })
  return `<a href="${escapeXml(href)}"${extraAttrs}${relAttribute(options)}>${content}</a>`
}

/**
 * Wraps `content` in a link to the place `label` inside the host application. The link is added to `links` even if its
 * URL isn't allowed as an `href`.
 */
export function wrapInternalLink(
  content: string,
  label: string,
  id: string,
  links: DiagramHyperlink[],
  options: RenderOptions,
): string {
  if (!label || options.links === false) return content
  const href = decodeEntities(label)
  const escapedHref = escapeXml(href)
  links.push({ id, href, internal: true })
  const hrefAttribute = isAllowedLink(href, options) ? ` href="${escapedHref}"${relAttribute(options)}` : ''
  return `<a class="internal-link"${hrefAttribute} data-href="${escapedHref}">${content}</a>`
}

export function relAttribute({ linkRel = 'noopener' }: RenderOptions): string {
  return linkRel && ` rel="${escapeXml(linkRel)}"`
}

/** Whether the URL may be opened. Call this before opening an internal link. */
export function isAllowedLink(url: string, options: RenderOptions): boolean {
  const sanitized = sanitizeUrl(url)
  if (sanitized === BLANK_URL || linkHref(sanitized, options) === undefined) return false
  // The URL as a browser reads it: without control characters, line breaks and leading spaces.
  const urlInBrowser = url
    .replace(CONTROL_CHARS, '')
    .replace(/[\t\n\r]/g, '')
    .replace(/^[\0- ]+/, '')
  return linkHref(urlInBrowser, options) !== undefined
}

// Which addresses from a diagram may reach the drawing.
import type { DiagramLink, RenderOptions } from '../contract/options.ts'
import { decodeEntities } from '../reading/entities.ts'
import { CONTROL_CHARS, escapeXml } from './escape.ts'

/** What a refused address becomes. */
export const BLANK_URL = 'about:blank'

const DEFAULT_LINK_SCHEMES = ['http', 'https', 'mailto', 'tel']
const DEFAULT_IMAGE_SCHEMES = ['http', 'https']

/** A disguise within a disguise comes off in rounds; one that needs more than these is refused. */
const MAX_DECODING_ROUNDS = 32

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what hides a scheme
const HIDDEN_CHARS = /[\0-\x1f\x7f-\x9f\u2000-\u200d\ufeff\ud800-\udfff\ufffe\uffff]/gu
const NUMERIC_REFERENCE = /&#(\w+);?/g
const NAMED_WHITESPACE = /&(?:newline|tab);/gi
const ESCAPED_WHITESPACE = /(?:\\|%5[cC])(?:[nrt]|%6[eE]|%7[24])/g

/** The address without what hides its scheme from a reader but not from a browser; nothing when it never settles. */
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

/** For an address as written in the diagram. */
export function decodeAndSanitizeUrl(url: string): string {
  return sanitizeUrl(decodeEntities(url))
}

/** Without a scheme it leads to the page's own site, unless two slashes name another one. */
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

/** The address unchanged when these options allow the link. */
export function linkHref(url: string, { links, linkSchemes }: RenderOptions): string | undefined {
  return links === false ? undefined : urlIfAllowed(url, linkSchemes ?? DEFAULT_LINK_SCHEMES)
}

export function imageHref(url: string, { images, imageSchemes }: RenderOptions): string | undefined {
  return images === false ? undefined : urlIfAllowed(url, imageSchemes ?? DEFAULT_IMAGE_SCHEMES)
}

/** Wraps `content` in a link and records it in `links`, or returns it as it is when the link isn't allowed. */
export function wrapLink(
  content: string,
  url: string,
  id: string,
  links: DiagramLink[],
  options: RenderOptions,
  extraAttrs = '',
): string {
  const href = linkHref(url, options)
  if (href === undefined) return content
  links.push({ id, href, internal: false })
  return `<a href="${escapeXml(href)}"${extraAttrs}${relAttribute(options)}>${content}</a>`
}

/** The label names a place of the host, which is told of it whether or not the link may be followed here. */
export function wrapInternalLink(
  content: string,
  label: string,
  id: string,
  links: DiagramLink[],
  options: RenderOptions,
): string {
  if (!label || options.links === false) return content
  const href = decodeEntities(label)
  const written = escapeXml(href)
  links.push({ id, href, internal: true })
  const followed = isAllowedLink(href, options) ? ` href="${written}"${relAttribute(options)}` : ''
  return `<a class="internal-link"${followed} data-href="${written}">${content}</a>`
}

export function relAttribute({ linkRel = 'noopener' }: RenderOptions): string {
  return linkRel && ` rel="${escapeXml(linkRel)}"`
}

/** Whatever opens an internal link has to ask this first. */
export function isAllowedLink(url: string, options: RenderOptions): boolean {
  const sanitized = sanitizeUrl(url)
  if (sanitized === BLANK_URL || linkHref(sanitized, options) === undefined) return false
  // As a browser reads it: without control characters, line breaks and what stands before the scheme.
  const urlInBrowser = url
    .replace(CONTROL_CHARS, '')
    .replace(/[\t\n\r]/g, '')
    .replace(/^[\0- ]+/, '')
  return linkHref(urlInBrowser, options) !== undefined
}

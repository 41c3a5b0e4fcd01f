// Adds a content security policy to pages that agents write. The pages may run their own scripts and load some public
// libraries, but can't connect to any server.
import { FONT_FILES, FONT_STYLES, PAGE_APP_LIBRARY_HOSTS } from '@tarn/shared/pagesOfOthers'

/**
 * Returns the policy for a meta element in the page. It contains no double quotes, so it can be used as the value of an
 * attribute.
 */
export function pageAppMetaContentSecurityPolicy(): string {
  const libraries = PAGE_APP_LIBRARY_HOSTS.join(' ')
  return [
    "default-src 'none'",
    `script-src 'unsafe-inline' 'unsafe-eval' blob: ${libraries}`,
    `style-src 'unsafe-inline' ${libraries} ${FONT_STYLES}`,
    `font-src 'self' data: ${libraries} ${FONT_FILES}`,
    "img-src 'self' data: blob:",
    "media-src 'self' data: blob:",
    'worker-src blob:',
    "connect-src 'none'",
    "frame-src 'none'",
    "object-src 'none'",
    "manifest-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
  ].join('; ')
}

const metaTag = (name: string, value: string, content?: string) =>
  `<meta ${name}="${value}"${content === undefined ? '' : ` content="${content}"`}>`

/** Returns a complete page with the policy, or null for text without any markup. */
export function buildSandboxedAppHtml(html: string): string | null {
  const text = html.trim()
  if (!/<[a-z!]/i.test(text)) return null
  const sanitized = removeMetaAndBaseTags(text)
  const isFullDocument = /<html[\s>]/i.test(sanitized) || /^<!doctype/i.test(sanitized)
  const viewport = metaTag('name', 'viewport', 'width=device-width,initial-scale=1')
  const page = isFullDocument
    ? sanitized
    : `<!doctype html><html><head>${metaTag('charset', 'utf-8')}${viewport}</head><body>${sanitized}</body></html>`
  const policy = metaTag('http-equiv', 'Content-Security-Policy', pageAppMetaContentSecurityPolicy())
  return injectHtmlHeadMarkup(page, policy)
}

/**
 * Inserts the markup at the start of the head, because browsers ignore a policy anywhere else. If other content comes
 * before the head, inserts it before that content.
 */
export function injectHtmlHeadMarkup(html: string, markup: string): string {
  const insertAt = (at: number, more: string) => html.slice(0, at) + more + html.slice(at)
  const start = skipBlanksAndComments(html, 0)
  const doctype = /<!doctype[^>]*>/iy
  doctype.lastIndex = start
  const afterDoctype = doctype.test(html) ? doctype.lastIndex : start
  const afterHtmlTag = skipStartTag(html, skipBlanksAndComments(html, afterDoctype), 'html')
  const afterHeadTag = skipStartTag(html, skipBlanksAndComments(html, afterHtmlTag ?? afterDoctype), 'head')
  if (afterHeadTag !== null) return insertAt(afterHeadTag, markup)
  return afterHtmlTag === null
    ? insertAt(afterDoctype, markup)
    : insertAt(afterHtmlTag, `<head>${markup}</head>`)
}

/**
 * Returns the position after white space and comments. Stops at a malformed comment, such as `<!-->`, because browsers
 * may end it earlier than it seems.
 */
function skipBlanksAndComments(html: string, from: number): number {
  let at = from
  for (;;) {
    const blank = /[\s\uFEFF]*/y
    blank.lastIndex = at
    blank.test(html)
    at = blank.lastIndex
    if (!html.startsWith('<!--', at)) return at
    const end = html.indexOf('-->', at + 4)
    const inside = html.slice(at + 4, Math.max(at + 4, end))
    if (end < 0 || /^-?>|--!>/.test(inside)) return at
    at = end + 3
  }
}

/**
 * Returns the position after the start tag at `at`, or null if there is none. Accepts only tags that all browsers read
 * in the same way.
 */
function skipStartTag(html: string, at: number, name: 'html' | 'head'): number | null {
  const tag = START_TAGS[name]
  tag.lastIndex = at
  return tag.test(html) ? tag.lastIndex : null
}

const ATTRIBUTES = String.raw`(?:\s+[^\s"'<>/=]+(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'=<>\x60]+))?){0,200}\s*>`
const START_TAGS = {
  html: new RegExp(`<html${ATTRIBUTES}`, 'iy'),
  head: new RegExp(`<head${ATTRIBUTES}`, 'iy'),
}

/** Removes all policies, base URLs and redirects that the page itself contains. */
function removeMetaAndBaseTags(html: string): string {
  const parts: string[] = []
  let from = 0
  const tag = /<\/?(?:meta|base)(?=[\s/>])/gi
  for (let match = tag.exec(html); match; match = tag.exec(html)) {
    parts.push(html.slice(from, match.index))
    from = findTagEnd(html, tag.lastIndex)
    // Removing a tag must not join the text around it into a new tag, as in `<me<meta>ta>`.
    if (/<\/?[a-z]{0,4}$/i.test(html.slice(Math.max(0, match.index - 6), match.index))) parts.push('-')
    tag.lastIndex = from
  }
  return from === 0 ? html : parts.join('') + html.slice(from)
}

/**
 * Returns the position after the ">" that ends a tag. As in browsers, a ">" inside a quoted value doesn't count, and
 * only a quote after "=" starts such a value. If the tag has no end, returns the end of the text.
 */
function findTagEnd(html: string, from: number): number {
  const mark = />|=\s*["']/g
  mark.lastIndex = from
  for (let match = mark.exec(html); match; match = mark.exec(html)) {
    if (match[0] === '>') return mark.lastIndex
    const close = html.indexOf(match[0].at(-1) as string, mark.lastIndex)
    if (close < 0) break
    mark.lastIndex = close + 1
  }
  return html.length
}

// Pages that agents write carry their own policy: they may run their scripts and use some public libraries, and can
// reach nobody.
import { FONT_FILES, FONT_STYLES, PAGE_APP_LIBRARY_HOSTS } from '@tarn/shared/pagesOfOthers'

/** For a meta element inside of the page. It holds no double quote. */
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

/** A whole page that carries the policy; null for a text without any markup. */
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
 * Puts the markup at the start of the head. Browsers ignore a policy anywhere else, and begin the body at the first
 * thing that belongs there, whatever tags follow: unless the head comes first, the markup goes before everything.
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

/** Behind white space and comments. A comment that browsers may end earlier than it looks counts as none. */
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

/** Behind a start tag of this name that stands right here and is written as browsers read it without doubt. */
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

/** Without any policy, address or redirection of the page's own. */
function removeMetaAndBaseTags(html: string): string {
  const parts: string[] = []
  let from = 0
  const tag = /<\/?(?:meta|base)(?=[\s/>])/gi
  for (let found = tag.exec(html); found; found = tag.exec(html)) {
    parts.push(html.slice(from, found.index))
    from = findTagEnd(html, tag.lastIndex)
    // What was broken by the tag must not become another one without it.
    if (/<\/?[a-z]{0,4}$/i.test(html.slice(Math.max(0, found.index - 6), found.index))) parts.push('-')
    tag.lastIndex = from
  }
  return from === 0 ? html : parts.join('') + html.slice(from)
}

/** As browsers find it: only a quote behind "=" hides a ">". A tag without an end takes the rest along. */
function findTagEnd(html: string, from: number): number {
  const mark = />|=\s*["']/g
  mark.lastIndex = from
  for (let found = mark.exec(html); found; found = mark.exec(html)) {
    if (found[0] === '>') return mark.lastIndex
    const close = html.indexOf(found[0].at(-1) as string, mark.lastIndex)
    if (close < 0) break
    mark.lastIndex = close + 1
  }
  return html.length
}

// The document tree of a page, as the editor stores it. It is validated strictly, and converted to Markdown for
// everyone who can't edit the tree.
import { addressPart } from './addressPart.ts'

export const PAGE_RICH_CONTENT_LIMITS = Object.freeze({
  /** Limits the JSON text in UTF-8 bytes, and the resulting Markdown in characters. */
  bytes: 2_000_000,
  /** How deeply any value may be nested below the root list. */
  depth: 64,
  /** Number of objects and lists, including the root list. */
  nodes: 20_000,
})

/** A text with its formatting, or an element with children. Unknown fields are preserved. */
export type PageRichNode = Readonly<Record<string, unknown>>

export interface PageRichContent {
  /** The tree as JSON. */
  richContent: string
  /** The tree as Markdown. */
  content: string
  nodes: PageRichNode[]
}

const MEDIA_TYPES = new Set(['img', 'video', 'audio', 'file', 'media_embed'])
const UNSAFE_KEYS = ['__proto__', 'prototype', 'constructor']

const richContentError = (reason: string) => new Error(`Invalid page richContent: ${reason}`)

/** Throws if any part of the content is invalid. */
export function parsePageRichContent(richContentJson: string): PageRichContent {
  const { bytes } = PAGE_RICH_CONTENT_LIMITS
  if (richContentJson.length > bytes || utf8Length(richContentJson) > bytes)
    throw richContentError('document exceeds the byte limit')
  const root = parseJson(richContentJson)
  if (!Array.isArray(root)) throw richContentError('expected a JSON node array')
  checkValues(root)
  root.forEach(checkNode)
  const nodes = root as PageRichNode[]
  const content = projectPageRichNodes(nodes)
  if (content.length > bytes) throw richContentError('readable projection exceeds the content limit')
  return { richContent: JSON.stringify(root), content, nodes }
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

function utf8Length(text: string): number {
  let length = text.length
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    if (unit < 0x80) continue
    const isPair = unit >= 0xd800 && unit < 0xdc00 && (text.charCodeAt(at + 1) & 0xfc00) === 0xdc00
    length += unit < 0x800 ? 1 : 2
    // All four bytes of a surrogate pair have been counted with its first unit, so skip the second one.
    if (isPair) at++
  }
  return length
}

/** Checks every value. Doesn't use recursion, because the tree may still be too deep for it. */
function checkValues(root: readonly unknown[]): void {
  const pending: { value: unknown; depth: number }[] = [{ value: root, depth: 0 }]
  let count = 0
  for (let next = pending.pop(); next; next = pending.pop()) {
    const { value, depth } = next
    if (depth > PAGE_RICH_CONTENT_LIMITS.depth) throw richContentError('document exceeds the depth limit')
    if (typeof value !== 'object' || value === null) continue
    if (++count > PAGE_RICH_CONTENT_LIMITS.nodes) throw richContentError('document exceeds the node limit')
    if (!Array.isArray(value)) {
      validateKnownPageUrl(value as PageRichNode)
      if (UNSAFE_KEYS.some(key => Object.hasOwn(value, key))) throw richContentError('unsafe object key')
    }
    for (const inner of Object.values(value)) pending.push({ value: inner, depth: depth + 1 })
  }
}

function checkNode(node: unknown): void {
  if (typeof node !== 'object' || node === null || Array.isArray(node))
    throw richContentError('each node must be an object')
  const { text, type, children } = node as PageRichNode
  if (typeof text === 'string') {
    if (children !== undefined) throw richContentError('a text leaf cannot have children')
    return
  }
  const hasValidType = typeof type === 'string' && type.length > 0 && type.length <= 256
  if (!hasValidType || !Array.isArray(children))
    throw richContentError('elements require a type and children array')
  children.forEach(checkNode)
}

// ---- URLs

/**
 * Whether a URL will still work later, and on other devices. Rejects data URLs, file URLs, and URLs with a user name or
 * password. Relative URLs are accepted, and refer to the desktop.
 */
export function durablePageUrl(urlToCheck: string, allowMailto: boolean): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters can disguise a URL.
  if (urlToCheck !== urlToCheck.trim() || /[\u0000-\u001f\u007f]/.test(urlToCheck)) return false
  const scheme = /^([a-z][a-z0-9+.-]*):/i.exec(urlToCheck)?.[1]?.toLowerCase() ?? 'https'
  if (scheme === 'mailto') return allowMailto
  if (scheme !== 'http' && scheme !== 'https') return false
  try {
    const { username, password, protocol } = new URL(urlToCheck, 'https://page.invalid')
    return !username && !password && /^https?:$/.test(protocol)
  } catch {
    return false
  }
}

export function validateKnownPageUrl({ type, url }: PageRichNode): void {
  if (typeof type !== 'string' || typeof url !== 'string' || !url) return
  if (type === 'a' && !durablePageUrl(url, true)) throw richContentError('unsafe link URL')
  if (MEDIA_TYPES.has(type) && !durablePageUrl(url, false))
    throw richContentError('media requires a durable HTTP(S) or relative URL')
}

function markdownUrl(address: unknown, allowMailto: boolean): string | null {
  if (typeof address !== 'string' || !address || !durablePageUrl(address, allowMailto)) return null
  return address.replace(/[\s()<>]/gu, char => URL_ESCAPES.get(char) ?? addressPart(char))
}

const URL_ESCAPES = new Map([
  ['(', '%28'],
  [')', '%29'],
  ['<', '%3C'],
  ['>', '%3E'],
])

// ---- Markdown

/** Converts the nodes to Markdown. */
export function projectPageRichNodes(nodesToConvertToMarkdown: readonly PageRichNode[]): string {
  return nodesToMarkdown(nodesToConvertToMarkdown).trimEnd()
}

const childrenOf = ({ children }: PageRichNode) =>
  Array.isArray(children) ? (children as PageRichNode[]) : []
const nodesToMarkdown = (nodes: readonly PageRichNode[]) =>
  nodes
    .map((node, index) => nodeToMarkdown(node) + (needsBreakAfter(node, nodes[index + 1]) ? '\n' : ''))
    .join('')
/** Whether to add a line break after the last list item, so that the next node doesn't become part of that item. */
const needsBreakAfter = (node: PageRichNode, next: PageRichNode | undefined) =>
  isItem(node) && !!next && !isItem(next)
const isItem = (node: PageRichNode) =>
  typeof node.text !== 'string' && isListItem(node, String(node.type).toLowerCase())
const childrenToMarkdown = (node: PageRichNode) => nodesToMarkdown(childrenOf(node))
/**
 * Adds a prefix to each line. Text beyond the size limit is left unchanged: it will be rejected in the end, and deeply
 * nested lists would take seconds.
 */
const prefixLines = (prefix: string, text: string) =>
  text.length > PAGE_RICH_CONTENT_LIMITS.bytes
    ? text
    : text
        .split('\n')
        .map(line => prefix + line)
        .join('\n')

const escapeMarkdown = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replace(/[\\`*_[\]~|]/g, '\\$&')

function nodeToMarkdown(node: PageRichNode): string {
  if (typeof node.text === 'string') return textToMarkdown(node, node.text)
  const type = String(node.type).toLowerCase()
  const write = isListItem(node, type) ? listItem : ELEMENTS.get(type)
  if (write) return write(node, type)
  return (
    childrenToMarkdown(node) + (childrenOf(node).some(child => child.children !== undefined) ? '\n\n' : '')
  )
}

function textToMarkdown(node: PageRichNode, text: string): string {
  if (node.code === true) {
    const fence = createFence(text, 1)
    const gap = text.startsWith('`') || text.endsWith('`') ? ' ' : ''
    return fence + gap + text + gap + fence
  }
  const trimmed = text.trim()
  if (!trimmed) return text
  let marked = escapeMarkdown(trimmed)
  if (node.bold === true) marked = `**${marked}**`
  if (node.italic === true) marked = `*${marked}*`
  if (node.strikethrough === true || node.strike === true) marked = `~~${marked}~~`
  // Keep spaces out of the formatting, because in Markdown a star next to a space doesn't end the formatting. Users
  // often format the space after a word, too.
  const start = text.indexOf(trimmed)
  return text.slice(0, start) + marked + text.slice(start + trimmed.length)
}

/** Returns a sequence of backquotes that is longer than any in the text. */
function createFence(text: string, minLength: number): string {
  const longest = (text.match(/`+/g) ?? []).reduce((max, run) => Math.max(max, run.length), 0)
  return '`'.repeat(Math.max(minLength, longest + 1))
}

const plainText = (node: PageRichNode): string =>
  typeof node.text === 'string' ? node.text : childrenOf(node).map(plainText).join('')

const NEVER_LIST_ITEMS = /^(?:h[1-6]|blockquote|quote|code_?block|code-block|code_?line|a|link|img|image)$/

const isListItem = (node: PageRichNode, type: string) =>
  type === 'li' ||
  type === 'list_item' ||
  type === 'todo' ||
  (('listStyleType' in node || 'listType' in node) && !NEVER_LIST_ITEMS.test(type))

function listItem(node: PageRichNode, type: string): string {
  const { indent, checked, listStyleType, listType } = node
  const level = typeof indent === 'number' ? Math.min(32, Math.max(0, Math.floor(indent) - 1)) : 0
  const isOrdered = listStyleType === 'decimal' || listType === 'ol' || type === 'ol'
  const marker = typeof checked === 'boolean' ? `- [${checked ? 'x' : ' '}] ` : isOrdered ? '1. ' : '- '
  const margin = '  '.repeat(level)
  const children = childrenOf(node)
  const end = children.findLastIndex(child => !isList(child) && !isBlank(child)) + 1
  const itemText = nodesToMarkdown(children.slice(0, end)).trim()
  const lists = nodesToMarkdown(children.slice(end)).trimEnd()
  return `${margin}${marker}${itemText}\n${lists && `${prefixLines(`${margin}  `, lists)}\n`}`
}

/**
 * Whether the node is only white space: a line break in the page's source, or an empty text that editors put around
 * elements.
 */
const isBlank = ({ text }: PageRichNode) => typeof text === 'string' && text.trim() === ''

const isList = (node: PageRichNode) =>
  typeof node.text !== 'string' && ELEMENTS.get(String(node.type).toLowerCase()) === list

function codeBlock(node: PageRichNode): string {
  const body = childrenOf(node).map(plainText).join('\n')
  const language = typeof node.lang === 'string' ? node.lang.replace(/[^A-Za-z0-9_+-]/g, '') : ''
  const fence = createFence(body, 3)
  return `${fence}${language}\n${body}\n${fence}\n\n`
}

function link(node: PageRichNode): string {
  const address = markdownUrl(node.url ?? node.href, true)
  return address ? `[${childrenToMarkdown(node)}](${address})` : childrenToMarkdown(node)
}

function image(node: PageRichNode): string {
  const label = [node.caption, node.alt].find(text => typeof text === 'string') ?? 'Image'
  const address = markdownUrl(node.url ?? node.src, false)
  return address
    ? `![${escapeMarkdown(label as string)}](${address})\n\n`
    : `[${escapeMarkdown(label as string)}]\n\n`
}

function list(node: PageRichNode, type: string): string {
  const listStyleType = type === 'ol' || type === 'decimal' ? 'decimal' : 'disc'
  const items = childrenOf(node).map(child => (child.type === 'li' ? { ...child, listStyleType } : child))
  return `${nodesToMarkdown(items).trimEnd()}\n\n`
}

const tableRow = (cells: readonly string[]) => `| ${cells.join(' | ')} |\n`

function table(node: PageRichNode): string {
  const [header, ...rows] = childrenOf(node)
  if (!header) return ''
  const columns = Array.isArray(header.children) ? header.children.length : 1
  return `${nodeToMarkdown(header)}${tableRow(Array<string>(columns).fill('---'))}${nodesToMarkdown(rows)}\n`
}

function dropdown({ value, options }: PageRichNode): string {
  const chosen = typeof value === 'number' && Array.isArray(options) ? options[value] : undefined
  return typeof chosen === 'string' ? chosen : ''
}

function visualization({ title, appPageId }: PageRichNode): string {
  const label = escapeMarkdown(typeof title === 'string' && title ? title : '可视化')
  if (typeof appPageId !== 'string' || !appPageId) return `[${label}]\n\n`
  return `[${label}](tarn-app-page:${appPageId.replace(/[^A-Za-z0-9_-]/g, '')})\n\n`
}

type ElementWriter = (node: PageRichNode, type: string) => string

const quote: ElementWriter = node => `${prefixLines('> ', childrenToMarkdown(node).trim())}\n\n`
const paragraph: ElementWriter = node => `${childrenToMarkdown(node).trimEnd()}\n\n`
const row: ElementWriter = node =>
  tableRow(
    childrenOf(node).map(cell =>
      // Also escape the pipes in inline code. They would end the cell.
      childrenToMarkdown(cell).trim().replaceAll('\n', ' ').replace(/\\?\|/g, '\\|'),
    ),
  )

const ELEMENTS = new Map<string, ElementWriter>([
  ...[1, 2, 3, 4, 5, 6].map((level): [string, ElementWriter] => [
    `h${level}`,
    node => `${'#'.repeat(level)} ${childrenToMarkdown(node).trim()}\n\n`,
  ]),
  ['blockquote', quote],
  ['quote', quote],
  ['code_block', codeBlock],
  ['codeblock', codeBlock],
  ['code-block', codeBlock],
  ['code_line', node => `${childrenOf(node).map(plainText).join('')}\n`],
  ['codeline', node => `${childrenOf(node).map(plainText).join('')}\n`],
  ['a', link],
  ['link', link],
  ['img', image],
  ['image', image],
  ...['ul', 'ol', 'disc', 'decimal', 'list'].map((type): [string, ElementWriter] => [type, list]),
  ['tr', row],
  ['table_row', row],
  ['table', table],
  ['hr', () => '---\n\n'],
  ['horizontal_rule', () => '---\n\n'],
  [
    'tarn_instructions',
    node => `> 助手说明 / Assistant instructions\n${prefixLines('> ', childrenToMarkdown(node).trim())}\n\n`,
  ],
  [
    'tarn_tab',
    ({ title }) => (typeof title === 'string' && title.trim() ? `# ${escapeMarkdown(title.trim())}\n\n` : ''),
  ],
  ['tarn_dropdown', dropdown],
  ['tarn_visualization', visualization],
  ['p', paragraph],
  ['paragraph', paragraph],
  ['td', childrenToMarkdown],
  ['th', childrenToMarkdown],
  ['table_cell', childrenToMarkdown],
])

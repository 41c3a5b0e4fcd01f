// The editor's document tree of a page: checked strictly, then written as markdown for whoever can't edit it.
import { addressPart } from './addressPart.ts'

export const PAGE_RICH_CONTENT_LIMITS = Object.freeze({
  /** Of the text, and in characters of the markdown made of it. */
  bytes: 2_000_000,
  /** How deep any value may lie below the root list. */
  depth: 64,
  /** Objects and lists, the root list included. */
  nodes: 20_000,
})

/** A piece of text with its marks, or an element with children. Fields that aren't known here stay. */
export type PageRichNode = Readonly<Record<string, unknown>>

export interface PageRichContent {
  richContent: string
  content: string
  nodes: PageRichNode[]
}

const MEDIA = new Set(['img', 'video', 'audio', 'file', 'media_embed'])
const UNSAFE_KEYS = ['__proto__', 'prototype', 'constructor']

const refuse = (reason: string) => new Error(`Invalid page richContent: ${reason}`)

/** Throws unless all of it is sound. */
export function parsePageRichContent(text: string): PageRichContent {
  const { bytes } = PAGE_RICH_CONTENT_LIMITS
  if (text.length > bytes || utf8Length(text) > bytes) throw refuse('document exceeds the byte limit')
  const root = parsed(text)
  if (!Array.isArray(root)) throw refuse('expected a JSON node array')
  checkValues(root)
  root.forEach(checkNode)
  const nodes = root as PageRichNode[]
  const content = projectPageRichNodes(nodes)
  if (content.length > bytes) throw refuse('readable projection exceeds the content limit')
  return { richContent: JSON.stringify(root), content, nodes }
}

function parsed(text: string): unknown {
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
    // Two units make one character of four bytes.
    if (isPair) at++
  }
  return length
}

/** Every value, from a list of those still to come: the tree isn't known to be shallow yet. */
function checkValues(root: readonly unknown[]): void {
  const waiting: { value: unknown; depth: number }[] = [{ value: root, depth: 0 }]
  let count = 0
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { value, depth } = next
    if (depth > PAGE_RICH_CONTENT_LIMITS.depth) throw refuse('document exceeds the depth limit')
    if (typeof value !== 'object' || value === null) continue
    if (++count > PAGE_RICH_CONTENT_LIMITS.nodes) throw refuse('document exceeds the node limit')
    if (!Array.isArray(value)) {
      validateKnownPageUrl(value as PageRichNode)
      if (UNSAFE_KEYS.some(key => Object.hasOwn(value, key))) throw refuse('unsafe object key')
    }
    for (const inner of Object.values(value)) waiting.push({ value: inner, depth: depth + 1 })
  }
}

function checkNode(node: unknown): void {
  if (typeof node !== 'object' || node === null || Array.isArray(node))
    throw refuse('each node must be an object')
  const { text, type, children } = node as PageRichNode
  if (typeof text === 'string') {
    if (children !== undefined) throw refuse('a text leaf cannot have children')
    return
  }
  const isTyped = typeof type === 'string' && type.length > 0 && type.length <= 256
  if (!isTyped || !Array.isArray(children)) throw refuse('elements require a type and children array')
  children.forEach(checkNode)
}

// ---- Addresses

/** Holds tomorrow and elsewhere: no data, no file, no secret. Relative ones are the desktop's own. */
export function durablePageUrl(address: string, allowMailto: boolean): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they hide what an address is.
  if (address !== address.trim() || /[\u0000-\u001f\u007f]/.test(address)) return false
  const scheme = /^([a-z][a-z0-9+.-]*):/i.exec(address)?.[1]?.toLowerCase() ?? 'https'
  if (scheme === 'mailto') return allowMailto
  if (scheme !== 'http' && scheme !== 'https') return false
  try {
    const { username, password, protocol } = new URL(address, 'https://page.invalid')
    return !username && !password && /^https?:$/.test(protocol)
  } catch {
    return false
  }
}

export function validateKnownPageUrl({ type, url }: PageRichNode): void {
  if (typeof type !== 'string' || typeof url !== 'string' || !url) return
  if (type === 'a' && !durablePageUrl(url, true)) throw refuse('unsafe link URL')
  if (MEDIA.has(type) && !durablePageUrl(url, false))
    throw refuse('media requires a durable HTTP(S) or relative URL')
}

function addressOf(address: unknown, allowMailto: boolean): string | null {
  if (typeof address !== 'string' || !address || !durablePageUrl(address, allowMailto)) return null
  return address.replace(/[\s()<>]/gu, char => ESCAPED_IN_ADDRESS.get(char) ?? addressPart(char))
}

const ESCAPED_IN_ADDRESS = new Map([
  ['(', '%28'],
  [')', '%29'],
  ['<', '%3C'],
  ['>', '%3E'],
])

// ---- As markdown

export function projectPageRichNodes(nodes: readonly PageRichNode[]): string {
  return textOf(nodes).trimEnd()
}

const childrenOf = ({ children }: PageRichNode) =>
  Array.isArray(children) ? (children as PageRichNode[]) : []
const textOf = (nodes: readonly PageRichNode[]) =>
  nodes.map((node, place) => project(node) + (endsItems(node, nodes[place + 1]) ? '\n' : '')).join('')
/** What comes next would be read as a part of the last item. */
const endsItems = (node: PageRichNode, next: PageRichNode | undefined) =>
  isItem(node) && !!next && !isItem(next)
const isItem = (node: PageRichNode) =>
  typeof node.text !== 'string' && isListItem(node, String(node.type).toLowerCase())
const inside = (node: PageRichNode) => textOf(childrenOf(node))
/** What is too long already is refused in the end: within each other, quotes and lists would take seconds to get there. */
const prefixed = (prefix: string, text: string) =>
  text.length > PAGE_RICH_CONTENT_LIMITS.bytes
    ? text
    : text
        .split('\n')
        .map(line => prefix + line)
        .join('\n')

const escaped = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replace(/[\\`*_[\]~|]/g, '\\$&')

function project(node: PageRichNode): string {
  if (typeof node.text === 'string') return leaf(node, node.text)
  const type = String(node.type).toLowerCase()
  const write = isListItem(node, type) ? listItem : ELEMENTS.get(type)
  if (write) return write(node, type)
  return inside(node) + (childrenOf(node).some(child => child.children !== undefined) ? '\n\n' : '')
}

function leaf(node: PageRichNode, text: string): string {
  if (node.code === true) {
    const fence = fenceFor(text, 1)
    const gap = text.startsWith('`') || text.endsWith('`') ? ' ' : ''
    return fence + gap + text + gap + fence
  }
  const words = text.trim()
  if (!words) return text
  let marked = escaped(words)
  if (node.bold === true) marked = `**${marked}**`
  if (node.italic === true) marked = `*${marked}*`
  if (node.strikethrough === true || node.strike === true) marked = `~~${marked}~~`
  // Whoever marks a word often takes the blank behind it along: beside a blank, no star ends a mark.
  const start = text.indexOf(words)
  return text.slice(0, start) + marked + text.slice(start + words.length)
}

/** Longer than any run of backquotes in it. */
function fenceFor(text: string, least: number): string {
  const longest = (text.match(/`+/g) ?? []).reduce((most, run) => Math.max(most, run.length), 0)
  return '`'.repeat(Math.max(least, longest + 1))
}

const plainText = (node: PageRichNode): string =>
  typeof node.text === 'string' ? node.text : childrenOf(node).map(plainText).join('')

const BEFORE_ITEMS = /^(?:h[1-6]|blockquote|quote|code_?block|code-block|code_?line|a|link|img|image)$/

const isListItem = (node: PageRichNode, type: string) =>
  type === 'li' ||
  type === 'list_item' ||
  type === 'todo' ||
  (('listStyleType' in node || 'listType' in node) && !BEFORE_ITEMS.test(type))

function listItem(node: PageRichNode, type: string): string {
  const { indent, checked, listStyleType, listType } = node
  const level = typeof indent === 'number' ? Math.min(32, Math.max(0, Math.floor(indent) - 1)) : 0
  const isOrdered = listStyleType === 'decimal' || listType === 'ol' || type === 'ol'
  const marker = typeof checked === 'boolean' ? `- [${checked ? 'x' : ' '}] ` : isOrdered ? '1. ' : '- '
  const margin = '  '.repeat(level)
  const children = childrenOf(node)
  const end = children.findLastIndex(child => !isList(child) && !isBlank(child)) + 1
  const words = textOf(children.slice(0, end)).trim()
  const lists = textOf(children.slice(end)).trimEnd()
  return `${margin}${marker}${words}\n${lists && `${prefixed(`${margin}  `, lists)}\n`}`
}

/** Line ends of a page's source, and the empty texts that editors put around elements. */
const isBlank = ({ text }: PageRichNode) => typeof text === 'string' && text.trim() === ''

const isList = (node: PageRichNode) =>
  typeof node.text !== 'string' && ELEMENTS.get(String(node.type).toLowerCase()) === wholeList

function codeBlock(node: PageRichNode): string {
  const body = childrenOf(node).map(plainText).join('\n')
  const language = typeof node.lang === 'string' ? node.lang.replace(/[^A-Za-z0-9_+-]/g, '') : ''
  const fence = fenceFor(body, 3)
  return `${fence}${language}\n${body}\n${fence}\n\n`
}

function link(node: PageRichNode): string {
  const address = addressOf(node.url ?? node.href, true)
  return address ? `[${inside(node)}](${address})` : inside(node)
}

function image(node: PageRichNode): string {
  const label = [node.caption, node.alt].find(text => typeof text === 'string') ?? 'Image'
  const address = addressOf(node.url ?? node.src, false)
  return address ? `![${escaped(label as string)}](${address})\n\n` : `[${escaped(label as string)}]\n\n`
}

function wholeList(node: PageRichNode, type: string): string {
  const listStyleType = type === 'ol' || type === 'decimal' ? 'decimal' : 'disc'
  const items = childrenOf(node).map(child => (child.type === 'li' ? { ...child, listStyleType } : child))
  return `${textOf(items).trimEnd()}\n\n`
}

const tableRow = (cells: readonly string[]) => `| ${cells.join(' | ')} |\n`

function table(node: PageRichNode): string {
  const [header, ...rows] = childrenOf(node)
  if (!header) return ''
  const columns = Array.isArray(header.children) ? header.children.length : 1
  return `${project(header)}${tableRow(Array<string>(columns).fill('---'))}${textOf(rows)}\n`
}

function dropdown({ value, options }: PageRichNode): string {
  const chosen = typeof value === 'number' && Array.isArray(options) ? options[value] : undefined
  return typeof chosen === 'string' ? chosen : ''
}

function visualization({ title, appPageId }: PageRichNode): string {
  const label = escaped(typeof title === 'string' && title ? title : '可视化')
  if (typeof appPageId !== 'string' || !appPageId) return `[${label}]\n\n`
  return `[${label}](tarn-app-page:${appPageId.replace(/[^A-Za-z0-9_-]/g, '')})\n\n`
}

type Write = (node: PageRichNode, type: string) => string

const quote: Write = node => `${prefixed('> ', inside(node).trim())}\n\n`
const paragraph: Write = node => `${inside(node).trimEnd()}\n\n`
const row: Write = node => tableRow(childrenOf(node).map(cell => inside(cell).trim().replaceAll('\n', ' ')))

const ELEMENTS = new Map<string, Write>([
  ...[1, 2, 3, 4, 5, 6].map((level): [string, Write] => [
    `h${level}`,
    node => `${'#'.repeat(level)} ${inside(node).trim()}\n\n`,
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
  ...['ul', 'ol', 'disc', 'decimal', 'list'].map((type): [string, Write] => [type, wholeList]),
  ['tr', row],
  ['table_row', row],
  ['table', table],
  ['hr', () => '---\n\n'],
  ['horizontal_rule', () => '---\n\n'],
  [
    'tarn_instructions',
    node => `> 助手说明 / Assistant instructions\n${prefixed('> ', inside(node).trim())}\n\n`,
  ],
  [
    'tarn_tab',
    ({ title }) => (typeof title === 'string' && title.trim() ? `# ${escaped(title.trim())}\n\n` : ''),
  ],
  ['tarn_dropdown', dropdown],
  ['tarn_visualization', visualization],
  ['p', paragraph],
  ['paragraph', paragraph],
  ['td', inside],
  ['th', inside],
  ['table_cell', inside],
])

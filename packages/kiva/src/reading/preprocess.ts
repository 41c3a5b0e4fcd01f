// Separates a diagram from its front matter, directives and comment lines. Each step reads the text only once, so that
// 50,000 blanks take no longer than any other text of that length.
import { KivaError } from '../contract/diagramError.ts'
import type { DiagramConfig } from '../contract/options.ts'
import { isSpaceChar, isWordChar } from './characters.ts'
import { configValueToText, createRecordWithoutPrototype, isPlainObject, mergeConfig } from './config.ts'
import { type EditLog, removeAndRecord } from './edits.ts'
import { findFrontMatter } from './findFrontMatter.ts'
import { parseYaml } from './yaml.ts'

export interface PreprocessedSource {
  /** The diagram without front matter, directives and comments. */
  text: string
  /** Like `text`, but with comment lines and the white space before the diagram. */
  withComments: string
  title: string | undefined
  config: DiagramConfig
  /** The number of lines that the front matter occupied. */
  lineOffset: number
}

/** Collects in `editLog` how the source was turned into `withComments`, except for the normalization of line breaks. */
export function preprocessSource(diagramText: string, editLog?: EditLog): PreprocessedSource {
  const config = createRecordWithoutPrototype()
  let text = replaceDoubleQuotesInTags(normalizeLineBreaks(diagramText))
  let title: string | undefined
  let lineOffset = 0
  const frontMatter = text.includes('---') ? findFrontMatter(text) : undefined
  if (frontMatter) {
    title = readFrontMatter(frontMatter.body, frontMatter.indent, config)
    lineOffset = countLineFeeds(text, frontMatter.length)
    text = removeAndRecord(text, [[0, frontMatter.length]], editLog)
  }
  const withComments = applyDirectives(
    removeAndRecord(text, findTrailingBlanks(text), editLog),
    config,
    editLog,
  )
  return { text: stripCommentLines(withComments), withComments, title, config, lineOffset }
}

export function normalizeLineBreaks(text: string): string {
  return text.includes('\r') ? text.replace(/\r\n?/g, '\n') : text
}

/**
 * Finds blanks at line ends, which many grammars would reject. Blanks after a colon are kept, because they stand for an
 * empty text.
 */
function findTrailingBlanks(text: string): [number, number][] {
  const isBlank = (at: number) => text[at] === ' ' || text[at] === '\t'
  const spans: [number, number][] = []
  for (let lineStart = 0; lineStart <= text.length; ) {
    const feed = text.indexOf('\n', lineStart)
    const lineEnd = feed < 0 ? text.length : feed
    let end = lineEnd
    while (end > lineStart && isBlank(end - 1)) end--
    if (end < lineEnd && text[end - 1] !== ':') spans.push([end, lineEnd])
    lineStart = lineEnd + 1
  }
  return spans
}

/**
 * Matches the header of railroad diagrams. Their double quotes must not be replaced, because they are part of the
 * diagram's own syntax, even between "<" and ">".
 */
const RAILROAD_HEADER = /^[ \t]*railroad-(?:\w+-)?beta/im

/**
 * Replaces double quotes in HTML tags by single ones. Those in `<a href="…">` would otherwise end the label that
 * contains the tag.
 */
function replaceDoubleQuotesInTags(text: string): string {
  const end = text.lastIndexOf('>') + 1
  if (end < 2 || !text.includes('<') || RAILROAD_HEADER.test(text)) return text
  const quoted = text.slice(0, end).replace(/<\w+[^>]*>/g, tag => tag.replace(/="([^"]*)"/g, "='$1'"))
  return quoted + text.slice(end)
}

/** Adds the configuration to `config` and returns the title. */
function readFrontMatter(body: string, indent: string, config: Record<string, unknown>): string | undefined {
  const lines = body.split('\n')
  const outdented = lines.map(line => (line.startsWith(indent) ? line.slice(indent.length) : line))
  let data: unknown
  try {
    data = parseYaml(outdented.join('\n'))
  } catch (error) {
    throw new KivaError(`Front matter is not valid YAML. ${(error as Error).message}`)
  }
  if (!isPlainObject(data)) return undefined
  if (isPlainObject(data.config)) mergeConfig(config, data.config)
  if (data.displayMode) {
    if (!isPlainObject(config.gantt)) config.gantt = createRecordWithoutPrototype()
    mergeConfig(config, { gantt: { displayMode: configValueToText(data.displayMode) } })
  }
  const title = data.title
  return title && typeof title !== 'object' ? String(title) : undefined
}

function countLineFeeds(text: string, end: number): number {
  let count = 0
  for (let at = text.indexOf('\n'); at >= 0 && at < end; at = text.indexOf('\n', at + 1)) count++
  return count
}

interface Directive {
  name: string
  /** The text after the name, for example in JSON. Undefined if it starts with a letter, a digit or "_". */
  content: string | undefined
  end: number
}

/** Removes all directives from the text and merges them into `config`. Later directives override earlier ones. */
export function applyDirectives(text: string, config: Record<string, unknown>, editLog?: EditLog): string {
  if (!text.includes('%%{')) return text
  const spans: [number, number][] = []
  let at = text.indexOf('%%{')
  while (at >= 0) {
    const directive = readDirective(text, at + 3)
    if (directive) {
      applyDirective(directive, config)
      spans.push([at, directive.end])
    }
    at = text.indexOf('%%{', directive?.end ?? at + 3)
  }
  return removeAndRecord(text, spans, editLog)
}

/** A directive that is never closed extends to the end of the text. */
function readDirective(text: string, from: number): Directive | undefined {
  const nameStart = skipWhiteSpace(text, from)
  const nameEnd = skipWord(text, nameStart)
  if (nameEnd === nameStart) return undefined
  const colon = skipWhiteSpace(text, nameEnd)
  const start = skipWhiteSpace(text, text[colon] === ':' ? colon + 1 : colon)
  let content: string | undefined
  let end = skipWord(text, start)
  if (end === start) {
    const close = text.indexOf('}%%', start)
    end = close < 0 ? text.length : close
    content = text.slice(start, end)
  }
  end = skipWhiteSpace(text, end)
  return {
    name: text.slice(nameStart, nameEnd),
    content,
    end: text.startsWith('}%%', end) ? end + 3 : end,
  }
}

function applyDirective({ name, content }: Directive, config: Record<string, unknown>): void {
  if (name === 'wrap') config.wrap = true
  if ((name !== 'init' && name !== 'initialize') || content === undefined) return
  let settings: unknown
  try {
    settings = JSON.parse(content.trim().replaceAll("'", '"'))
  } catch {
    return
  }
  if (isPlainObject(settings)) mergeConfig(config, settings)
}

function skipWhiteSpace(text: string, from: number): number {
  let at = from
  while (isSpaceChar(text.charCodeAt(at))) at++
  return at
}

function skipWord(text: string, from: number): number {
  let at = from
  while (isWordChar(text.charCodeAt(at))) at++
  return at
}

/** Removes comment lines, blank lines directly before them, and white space before the diagram. */
export function stripCommentLines(text: string, editLog?: EditLog): string {
  const withoutComments = text.includes('%%') ? removeAndRecord(text, findCommentLines(text), editLog) : text
  const start = skipWhiteSpace(withoutComments, 0)
  editLog?.push([[0, start, 0]])
  return withoutComments.slice(start)
}

function findCommentLines(text: string): [number, number][] {
  const spans: [number, number][] = []
  let done = 0
  for (let at = text.indexOf('%%'); at >= 0; at = text.indexOf('%%', Math.max(at + 1, done))) {
    const start = findFirstBlankLine(text, at, done)
    if (start < 0 || text[at + 2] === '{') continue
    const lineEnd = text.indexOf('\n', at)
    done = lineEnd < 0 ? text.length : lineEnd + 1
    spans.push([start, done])
  }
  return spans
}

/** Returns the start of the first line that begins in the white space before `at`, or -1 if there is none. */
function findFirstBlankLine(text: string, at: number, from: number): number {
  let first = -1
  let start = at
  for (;;) {
    if (start === 0 || text[start - 1] === '\n') first = start
    if (start === from || !isSpaceChar(text.charCodeAt(start - 1))) return first
    start--
  }
}

/**
 * Removes the last semicolon of lines such as "style A fill:#f9f;", because "#f9f;" would be read as an entity
 * reference.
 */
export function stripStyleSemicolon(text: string, styleKeyword: string, editLog?: EditLog): string {
  const spans: [number, number][] = []
  let at = text.indexOf(styleKeyword)
  while (at >= 0) {
    const { semicolon, lineEnd } = readStyleLine(text, at + styleKeyword.length)
    if (semicolon >= 0) spans.push([semicolon, semicolon + 1])
    at = text.indexOf(styleKeyword, lineEnd)
  }
  return removeAndRecord(text, spans, editLog)
}

/** Finds the last semicolon after a hex color in the line. -1 if there is none. */
function readStyleLine(text: string, from: number): { semicolon: number; lineEnd: number } {
  let isValue = false
  let hasColor = false
  let semicolon = -1
  let at = from
  for (; at < text.length; at++) {
    const code = text.charCodeAt(at)
    if (code === 10 || code === 13 || code === 0x2028 || code === 0x2029) break
    if (hasColor) {
      if (code === 59) semicolon = at
    } else if (code === 58) isValue = true
    else if (code === 35) hasColor = isValue
    else if (isSpaceChar(code)) isValue = false
  }
  return { semicolon, lineEnd: at }
}

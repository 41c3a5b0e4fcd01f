// Parses the subset of YAML that diagrams use for front matter and for the data of single elements. Anchors, tags,
// complex keys and multiple documents are not supported.
import { isSpaceChar } from './characters.ts'
import { configValueToText, createRecordWithoutPrototype } from './config.ts'
import { IncompleteYamlError, resolvePlainScalar, YamlFlowStyleReader } from './yamlFlowStyleReader.ts'

const MAX_DEPTH = 64

/** Returns null for an empty document. Throws a plain `Error`, to which callers add what they were parsing. */
export function parseYaml(text: string): unknown {
  const trimmed = text.trim()
  if (trimmed[0] === '{' || trimmed[0] === '[') {
    const flow = new YamlFlowStyleReader(trimmed)
    const value = flow.readValue('', 0)
    if (flow.skipSpaceAndComments() === trimmed.length) return value
  }
  const lines = new YamlLines(text)
  const document = readBlockNode(lines, 0, 0)
  lines.skipBlank()
  if (lines.current !== undefined && lines.current.trim() !== '...') {
    throw new Error('YAML: end of the stream or a document separator is expected')
  }
  return document
}

class YamlLines {
  private readonly lines: string[]
  private index = 0

  constructor(text: string) {
    this.lines = text.replace(/\r\n?/g, '\n').split('\n')
  }

  get current(): string | undefined {
    return this.lines[this.index]
  }

  advance(count = 1): void {
    this.index += count
  }

  /** Returns the line that is `offset` lines after the current one. */
  peek(offset: number): string | undefined {
    return this.lines[this.index + offset]
  }

  slice(count: number): string[] {
    return this.lines.slice(this.index, this.index + count)
  }

  replaceCurrent(line: string): void {
    this.lines[this.index] = line
  }

  /** Skips empty lines, comments and document markers. */
  skipBlank(): void {
    for (;;) {
      const line = this.current?.trim()
      if (line === undefined || (line !== '' && line[0] !== '#' && line !== '---')) return
      this.index++
    }
  }

  /** The number of spaces at the start of the current line. */
  indent(): number {
    const line = this.current ?? ''
    let count = 0
    while (line[count] === ' ') count++
    if (line[count] === '\t') throw new Error('YAML: tabs are not allowed for indentation')
    return count
  }
}

function readBlockNode(lines: YamlLines, minIndent: number, depth: number): unknown {
  if (depth > MAX_DEPTH) throw new Error('YAML: nesting is too deep')
  lines.skipBlank()
  if (lines.current === undefined) return null
  const indent = lines.indent()
  if (indent < minIndent) return null
  const content = lines.current.slice(indent)
  if (isSequenceLine(content)) return readSequence(lines, indent, depth)
  if (readMappingKey(content)) return readMapping(lines, indent, depth)
  lines.advance()
  return readInlineValue(lines, content.trim(), indent - 1)
}

function isSequenceLine(content: string): boolean {
  return content === '-' || content.startsWith('- ')
}

function readSequence(lines: YamlLines, indent: number, depth: number): unknown[] {
  const items: unknown[] = []
  for (;;) {
    lines.skipBlank()
    if (lines.current === undefined || lines.indent() !== indent) return items
    const content = lines.current.slice(indent)
    if (!isSequenceLine(content)) return items
    items.push(readSequenceItem(lines, content.slice(1), indent, depth))
  }
}

/** `rest` is the text after the dash. */
function readSequenceItem(lines: YamlLines, rest: string, indent: number, depth: number): unknown {
  const itemText = stripYamlComment(rest).trim()
  if (itemText === '') {
    lines.advance()
    return readBlockNode(lines, indent + 1, depth + 1)
  }
  if (!readMappingKey(itemText)) {
    lines.advance()
    return readInlineValue(lines, rest.trim(), indent)
  }
  // The first key of the mapping is on the same line as the dash. Replace the dash by a space, so that all keys have
  // the same indentation.
  const column = indent + 1 + countWhiteSpace(rest)
  lines.replaceCurrent(' '.repeat(column) + rest.trimStart())
  return readBlockNode(lines, column, depth + 1)
}

function readMapping(lines: YamlLines, indent: number, depth: number): Record<string, unknown> {
  const record = createRecordWithoutPrototype()
  for (;;) {
    lines.skipBlank()
    if (lines.current === undefined) return record
    const lineIndent = lines.indent()
    if (lineIndent < indent) return record
    if (lineIndent > indent) throw new Error('YAML: bad indentation of a mapping entry')
    const content = lines.current.slice(indent)
    const key = readMappingKey(content)
    if (!key) throw new Error('YAML: can not read a block mapping entry')
    lines.advance()
    const name = configValueToText(new YamlFlowStyleReader(key.text).readValue('', 0))
    const rest = content.slice(key.length)
    if (stripYamlComment(rest).trim() === '') record[name] = readValueBelow(lines, indent, depth)
    else record[name] = readInlineValue(lines, rest.trim(), indent)
  }
}

function readValueBelow(lines: YamlLines, indent: number, depth: number): unknown {
  lines.skipBlank()
  if (lines.current === undefined) return null
  const lineIndent = lines.indent()
  if (lineIndent === indent && isSequenceLine(lines.current.slice(indent)))
    return readBlockNode(lines, indent, depth + 1)
  return lineIndent > indent ? readBlockNode(lines, indent + 1, depth + 1) : null
}

/** Returns the key at the start of a line. `length` includes the colon and the white space after it. */
function readMappingKey(line: string): { text: string; length: number } | undefined {
  const colon = line[0] === '"' || line[0] === "'" ? colonAfterQuotedKey(line) : colonAfterPlainKey(line)
  if (colon === undefined) return undefined
  const after = line.charCodeAt(colon + 1)
  if (colon + 1 < line.length && !isSpaceChar(after)) return undefined
  return { text: line.slice(0, colon).trimEnd(), length: colon + 1 + countWhiteSpace(line.slice(colon + 1)) }
}

function colonAfterQuotedKey(line: string): number | undefined {
  const quote = line[0]
  let at = 1
  for (; at < line.length; at++) {
    if (quote === '"' && line[at] === '\\') at++
    else if (line[at] === quote) {
      if (quote === '"' || line[at + 1] !== quote) break
      at++
    }
  }
  if (at >= line.length) return undefined
  const colon = at + 1 + countWhiteSpace(line.slice(at + 1))
  return line[colon] === ':' ? colon : undefined
}

function colonAfterPlainKey(line: string): number | undefined {
  if (line === '' || isSpaceChar(line.charCodeAt(0)) || '#:,[]{}&*!|>\'"%@`'.includes(line[0]!))
    return undefined
  if (line[0] === '-' && (line.length === 1 || ' \t\r\n:#'.includes(line[1]!))) return undefined
  const colon = line.indexOf(':', 1)
  const comment = line.indexOf('#', 1)
  return colon < 0 || (comment >= 0 && comment < colon) ? undefined : colon
}

/**
 * Reads a value that starts on the line of its key or dash. It can continue on lines that are indented by more than
 * `indent`.
 */
function readInlineValue(lines: YamlLines, text: string, indent: number): unknown {
  const [, header] = /^([|>][-+\d]*)\s*(?:#.*)?$/.exec(text) ?? []
  if (header) return readBlockScalar(lines, header, indent)
  if ('{["\''.includes(text[0]!)) return readFlowLines(lines, text)
  return resolvePlainScalar(readPlainLines(lines, stripYamlComment(text).trim(), indent))
}

/** Reads a value without quotes, which may continue on the next lines. `first` is its part on the first line. */
function readPlainLines(lines: YamlLines, first: string, indent: number): string {
  const parts = [first]
  let endsWithBreak = false
  for (;;) {
    let blankLines = 0
    while (lines.peek(blankLines)?.trim() === '') blankLines++
    const line = lines.peek(blankLines)
    if (line === undefined || countWhiteSpace(line) <= indent) return parts.join('').trim()
    const content = stripYamlComment(line).trim()
    if (blankLines) parts.push('\n'.repeat(blankLines))
    else if (!endsWithBreak) parts.push(' ')
    parts.push(content)
    endsWithBreak = content === '' && (blankLines > 0 || endsWithBreak)
    lines.advance(blankLines + 1)
  }
}

/**
 * Reads a value in braces, brackets or quotes. If the value is incomplete, tries again with more of the lines that
 * follow.
 */
function readFlowLines(lines: YamlLines, first: string): unknown {
  let count = 0
  for (;;) {
    const nextLines = lines.slice(count)
    const text = [first, ...nextLines].join('\n')
    const flow = new YamlFlowStyleReader(text)
    try {
      const value = flow.readValue('', 0)
      const lineEnd = text.indexOf('\n', flow.position)
      const rest = text.slice(flow.position, lineEnd < 0 ? text.length : lineEnd)
      if (stripYamlComment(rest).trim() !== '') throw new Error('YAML: unexpected content after a value')
      lines.advance(text.slice(0, flow.position).split('\n').length - 1)
      return value
    } catch (error) {
      if (!(error instanceof IncompleteYamlError) || nextLines.length < count) throw error
      if (lines.peek(count) === undefined) throw error
      count = count * 2 || 1
    }
  }
}

/** Reads the indented lines below "|", which keeps line breaks, or ">", which joins lines. */
function readBlockScalar(lines: YamlLines, header: string, indent: number): string {
  const indentDigit = /[1-9]/.exec(header)?.[0]
  const content = readScalarLines(lines, indentDigit ? indent + Number(indentDigit) : undefined, indent)
  let end = content.length
  while (end > 0 && content[end - 1] === '') end--
  const trailingBlankLines = content.length - end
  const keepsTrailingBreaks = header.includes('+')
  if (end === 0) return keepsTrailingBreaks ? '\n'.repeat(trailingBlankLines) : ''
  const text = header[0] === '|' ? content.slice(0, end).join('\n') : foldLines(content.slice(0, end))
  if (header.includes('-')) return text
  return text + '\n'.repeat(keepsTrailingBreaks ? 1 + trailingBlankLines : 1)
}

function readScalarLines(lines: YamlLines, explicitIndent: number | undefined, indent: number): string[] {
  const content: string[] = []
  let contentIndent = explicitIndent
  for (; lines.current !== undefined; lines.advance()) {
    const line = lines.current
    if (line.trim() === '') {
      content.push('')
      continue
    }
    const lineIndent = countWhiteSpace(line)
    if (contentIndent === undefined && lineIndent <= indent) break
    contentIndent ??= lineIndent
    if (lineIndent < contentIndent) break
    content.push(line.slice(contentIndent))
  }
  return content
}

/** Joins adjacent lines with a space. Indented lines stay separate. */
function foldLines(content: string[]): string {
  const isIndented = (line: string) => line[0] === ' ' || line[0] === '\t'
  const parts: string[] = []
  content.forEach((line, index) => {
    const previous = content[index - 1]
    if (line === '') parts.push('\n')
    else if (previous) parts.push(isIndented(previous) || isIndented(line) ? '\n' : ' ')
    parts.push(line)
  })
  return parts.join('')
}

function stripYamlComment(line: string): string {
  if (!line.includes('#')) return line
  let quote = ''
  for (let at = 0; at < line.length; at++) {
    const char = line[at]!
    if (quote) {
      if (quote === '"' && char === '\\') at++
      else if (char === quote) quote = ''
    } else if (char === '"' || char === "'") quote = char
    else if (char === '#' && (at === 0 || line[at - 1] === ' ' || line[at - 1] === '\t'))
      return line.slice(0, at)
  }
  return line
}

function countWhiteSpace(text: string): number {
  let count = 0
  while (isSpaceChar(text.charCodeAt(count))) count++
  return count
}

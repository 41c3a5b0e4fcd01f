// Reads any text that may be a presentation: the desktop's slides document, a list of simple slides, or a page's
// markdown. Nothing here fails: what is no slides document is read as markdown.
import { isRecord, listOf, type PayloadRecord, recordOf, textOf } from '../tools/payload'
import { cellValueToString } from './sheets/workbook'

export interface Slide {
  title?: string
  /** Markdown; a slide may have none. */
  body: string
  /** What the speaker wants to remember. */
  notes?: string
}

/** `plain` gives the words of a heading that is written in markdown. */
export function parseSlidesFromContent(content: string, plain = (markdown: string) => markdown): Slide[] {
  const text = content.trim()
  if (!text) return []
  return (
    slidesDocument(text)?.flatMap(parseSlideObject) ??
    splitMarkdownSlides(text).map(chunk => parseMarkdownSlide(chunk, plain))
  )
}

function slidesDocument(text: string): readonly unknown[] | null {
  if (!/^[{[]/.test(text)) return null
  try {
    const value: unknown = JSON.parse(text)
    const slides = isRecord(value) ? value.slides : value
    return Array.isArray(slides) ? slides : null
  } catch {
    return null
  }
}

const joined = (parts: readonly string[]) => parts.join('\n\n').trim()
const onOneLine = (text: string) =>
  text
    .split(/[\r\n]+/)
    .map(trimmed)
    .filter(Boolean)
    .join(' ')
const trimmed = (text: string) => text.trim()

/** Objects and lists say nothing to a reader. */
const textFromUnknown = (value: unknown) => (typeof value === 'object' ? '' : cellValueToString(value))

// ---- Slides of the document

function parseSlideObject(value: unknown): Slide | [] {
  if (!isRecord(value)) return []
  const simple = simpleFields(value)
  const { notes } = simple
  if (!Array.isArray(value.elements)) {
    const body = joined(simple.parts)
    return simple.title || body || notes ? slide(simple.title, body, notes) : []
  }
  let { title } = simple
  const parts: string[] = []
  for (const element of value.elements.filter(isRecord)) {
    const part = partOf(element)
    if (!part) continue
    if (!title && element.type === 'text' && isTitle(element)) title = onOneLine(part)
    else parts.push(part)
  }
  return slide(title, joined(parts.length > 0 ? parts : simple.parts), notes)
}

function slide(title: string | undefined, body: string, notes: string | undefined): Slide {
  return { ...(title && { title }), body, ...(notes && { notes }) }
}

function simpleFields(fields: PayloadRecord) {
  const bullets = listOf(fields.bullets).map(textFromUnknown).map(trimmed).filter(Boolean)
  const body = textOf(fields.body) ?? textOf(fields.content) ?? textOf(fields.text)
  return {
    title: textOf(fields.title ?? fields.heading),
    parts: [textOf(fields.subtitle), body, bullets.map(item => `- ${item}`).join('\n')].filter(
      part => !!part,
    ) as string[],
    notes: textOf(fields.notes ?? fields.speakerNotes),
  }
}

function isTitle({ role, style, body }: PayloadRecord): boolean {
  const look = typeof style === 'string' ? style : recordOf(body).style
  return role === 'title' || look === 'display' || look === 'title' || look === 'heading'
}

function partOf(element: PayloadRecord): string {
  const caption = () => textOf(element.caption) ?? ''
  switch (element.type) {
    case 'text':
      return typeof element.text === 'string'
        ? element.text.trim()
        : textFromSlideBody(recordOf(element.body))
    case 'shape':
      return isRecord(element.body) ? textFromSlideBody(element.body) : (textOf(element.text) ?? '')
    case 'table':
      return Array.isArray(element.rows) ? tableText(element.rows) : caption()
    case 'chart':
      return Array.isArray(element.series)
        ? chartText(listOf(element.labels), element.series.filter(isRecord))
        : caption()
    case 'image':
    case 'video':
      return bracketed(element.alt) ?? caption()
    case 'embed':
      return bracketed(element.title) ?? caption()
    default:
      return caption()
  }
}

function bracketed(value: unknown): string | undefined {
  const name = textOf(value)
  return name && `[${name}]`
}

/** As many as a slide may have beyond those that are written in it. */
const MOST_CELLS = 10_000

const tableRow = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
const withDivider = ([header = [], ...rows]: readonly string[][]) =>
  [header, header.map(() => '---'), ...rows].map(tableRow).join('\n')

function tableText(rows: readonly unknown[]): string {
  const grid = rows.flatMap(row => {
    const cells = Array.isArray(row) ? row : recordOf(row).cells
    return Array.isArray(cells) ? [cells.map(cellText)] : []
  })
  if (grid.length === 0) return ''
  const width = grid.reduce((most, cells) => Math.max(most, cells.length), 1)
  const filled = (cells: readonly string[]) => [...cells, ...Array<string>(width - cells.length).fill('')]
  const [header = [], ...rest] = grid
  return withDivider([filled(header), ...(width * grid.length > MOST_CELLS ? rest : rest.map(filled))])
}

function cellText(cell: unknown): string {
  const { body } = recordOf(cell)
  const text = isRecord(body) ? textFromSlideBody(body) : textFromUnknown(cell)
  return onOneLine(text).replaceAll('|', '\\|')
}

function chartText(labels: readonly unknown[], series: readonly PayloadRecord[]): string {
  if (series.length === 0) return ''
  // Most values of so large a table are missing.
  if (labels.length === 0 || labels.length * series.length > MOST_CELLS)
    return series
      .map(({ name, values }) => {
        const title = typeof name === 'string' ? name : 'Series'
        return onOneLine(`- **${title}**: ${listOf(values).map(textFromUnknown).join(', ')}`)
      })
      .join('\n')
  const header = ['', ...series.map(({ name }) => cellText(textOf(name) ?? 'Value'))]
  const rows = labels.map((label, at) => [
    cellText(label) || String(at + 1),
    ...series.map(({ values }) => cellText(listOf(values)[at])),
  ])
  return withDivider([header, ...rows])
}

/** Paragraphs, lists and their numbers. */
function textFromSlideBody(body: PayloadRecord): string {
  if (!Array.isArray(body.paragraphs)) return textOf(body.text) ?? ''
  let counts: number[] = []
  let isInList = false
  const lines = body.paragraphs.filter(isRecord).map(({ runs, list, level: given }) => {
    const text = listOf(runs)
      .map(run => recordOf(run).text)
      .filter(part => typeof part === 'string')
      .join('')
    const level = Number.isFinite(given) ? Math.min(8, Math.max(0, Math.trunc(given as number))) : 0
    const indent = '  '.repeat(level)
    const isItem = text.trim() !== ''
    const afterList = isInList ? '\n' : ''
    isInList = isItem && (list === 'number' || list === 'bullet')
    if (list === 'number' && isItem) {
      counts = counts.slice(0, level + 1)
      counts[level] = (counts[level] ?? 0) + 1
      return `${indent}${counts[level]}. ${text.trim()}`
    }
    counts = []
    return list === 'bullet' && isItem ? `${indent}- ${text.trim()}` : afterList + text
  })
  return lines.join('\n').trim()
}

// ---- Slides in markdown

/** Between rules, or else under each heading of the second level. */
function splitMarkdownSlides(text: string): string[] {
  const lines = outsideFences(text.split(/\r\n?|\n/))
  const chunks = splitAt(lines, line => line.free && /^-{3,}$/.test(line.trimmed), 'drop')
  if (chunks.length > 1) return chunks
  const isSlide = (line?: Line) => !!line?.free && /^##\s/.test(line.trimmed)
  const kept = lines.filter((line, at) => {
    const isDeckTitle = line.free && /^#\s/.test(line.trimmed)
    return !(isDeckTitle && isSlide(nextFilled(lines, at)))
  })
  return splitAt(kept, isSlide, 'begin')
}

interface Line {
  text: string
  trimmed: string
  /** Not in a code block. */
  free: boolean
}

function outsideFences(lines: readonly string[]): Line[] {
  let fenced = false
  return lines.map(text => {
    const trimmed = text.trim()
    const isFence = /^(?:`{3}|~{3})/.test(trimmed)
    if (isFence) fenced = !fenced
    return { text, trimmed, free: !fenced && !isFence }
  })
}

function nextFilled(lines: readonly Line[], after: number): Line | undefined {
  let at = after + 1
  while (lines[at]?.trimmed === '') at++
  return lines[at]
}

function splitAt(
  lines: readonly Line[],
  isBorder: (line: Line) => boolean,
  border: 'drop' | 'begin',
): string[] {
  const chunks: string[][] = [[]]
  for (const line of lines) {
    const begins = isBorder(line)
    if (begins) chunks.push([])
    if (!begins || border === 'begin') chunks.at(-1)?.push(line.text)
  }
  return chunks.map(chunk => chunk.join('\n').trim()).filter(Boolean)
}

const NOTES_MARK = /<!--\s*notes?\s*:/i
/** Never the first line: a slide may be about notes. */
const NOTES_LINE = /\n(?:speaker notes|notes?)[^\S\n]*:(?=[^\n])/i

function parseMarkdownSlide(chunk: string, plain: (markdown: string) => string): Slide {
  const { rest, notes } = withoutNotes(chunk)
  const lines = rest.split('\n')
  const first = lines.findIndex(line => line.trim() !== '')
  const heading = /^##?\s+(\S.*)$/.exec(lines[first]?.trim() ?? '')?.[1]
  // One without words, as of a picture, stays where it is.
  const title = heading && plain(heading).trim()
  if (title) lines.splice(first, 1)
  return slide(title, lines.join('\n').trim(), notes)
}

function withoutNotes(chunk: string): { rest: string; notes?: string } {
  const mark = NOTES_MARK.exec(chunk)
  const end = mark ? chunk.indexOf('-->', mark.index + mark[0].length) : -1
  if (mark && end >= 0) {
    const notes = chunk.slice(mark.index + mark[0].length, end).trim()
    return { rest: (chunk.slice(0, mark.index) + chunk.slice(end + 3)).trim(), notes }
  }
  const line = NOTES_LINE.exec(chunk)
  if (!line) return { rest: chunk }
  return { rest: chunk.slice(0, line.index).trim(), notes: chunk.slice(line.index + line[0].length).trim() }
}

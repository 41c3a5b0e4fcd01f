// Parses any text that may be a presentation: the desktop's slides document, a list of simple slides, or the Markdown
// of a page. Parsing never fails: text that isn't a slides document is read as Markdown.
import { asText, isRecord, listOrEmpty, recordOrEmpty, type UnknownRecord } from '../tools/payloadValues'
import { cellValueToString } from './sheets/workbook'

export interface Slide {
  title?: string
  /** Markdown. May be empty. */
  body: string
  /** Speaker notes. */
  notes?: string
}

/** `toPlainText` converts a Markdown heading to plain text. */
export function parseSlidesFromContent(
  content: string,
  toPlainText = (markdown: string) => markdown,
): Slide[] {
  const text = content.trim()
  if (!text) return []
  // Only null leads to the Markdown branch. An empty JSON list is a valid document with no slides,
  // so `[]` gives an empty result instead of a slide with the text "[]".
  return (
    parseSlidesDocument(text)?.flatMap(parseSlideObject) ??
    splitMarkdownSlides(text).map(chunk => parseMarkdownSlide(chunk, toPlainText))
  )
}

function parseSlidesDocument(text: string): readonly unknown[] | null {
  // Expects trimmed text. Other JSON values, such as a bare number or a quoted string, are left to
  // the Markdown branch without parsing.
  if (!/^[{[]/.test(text)) return null
  try {
    const value: unknown = JSON.parse(text)
    const slides = isRecord(value) ? value.slides : value
    return Array.isArray(slides) ? slides : null
  } catch {
    // Markdown may also begin with a bracket, as in a link, so a syntax error here is an ordinary
    // case.
    return null
  }
}

const joinParts = (parts: readonly string[]) => parts.join('\n\n').trim()
/**
 * Blank lines vanish too: "High\n\ntide" becomes "High tide". Titles, table cells and list items
 * depend on this, because a line break would end them in Markdown.
 */
const toSingleLine = (text: string) =>
  text
    .split(/[\r\n]+/)
    .map(trimText)
    .filter(Boolean)
    .join(' ')
const trimText = (text: string) => text.trim()

/** Returns an empty text for objects and lists, which have no readable text. */
const textFromUnknown = (value: unknown) => (typeof value === 'object' ? '' : cellValueToString(value))

// ---- Slides of the desktop's document

function parseSlideObject(value: unknown): Slide | [] {
  if (!isRecord(value)) return []
  const simple = readSimpleFields(value)
  const { notes } = simple
  // Without a list of elements, a record that has no title, body or notes is dropped. With one,
  // the slide is kept even if nothing in it is readable.
  if (!Array.isArray(value.elements)) {
    const body = joinParts(simple.parts)
    return simple.title || body || notes ? slide(simple.title, body, notes) : []
  }
  let { title } = simple
  const parts: string[] = []
  for (const element of value.elements.filter(isRecord)) {
    const part = elementMarkdown(element)
    if (!part) continue
    // Only the first matching text is taken as the title; later ones stay in the body. Empty
    // elements were skipped above, so an empty title box can't take the place of a filled one.
    if (!title && element.type === 'text' && isTitleElement(element)) title = toSingleLine(part)
    else parts.push(part)
  }
  // The simple fields are the fallback when no element added to the body, which includes the case
  // where the only readable element became the title.
  return slide(title, joinParts(parts.length > 0 ? parts : simple.parts), notes)
}

function slide(title: string | undefined, body: string, notes: string | undefined): Slide {
  // Spreading undefined or an empty string adds no key, so a slide without a title or notes lacks
  // the property altogether.
  return { ...(title && { title }), body, ...(notes && { notes }) }
}

function readSimpleFields(fields: UnknownRecord) {
  const bullets = listOrEmpty(fields.bullets).map(textFromUnknown).map(trimText).filter(Boolean)
  // The order is the priority: with both `content` "c" and `text` "t", only "c" is used.
  const body = asText(fields.body) ?? asText(fields.content) ?? asText(fields.text)
  return {
    title: asText(fields.title ?? fields.heading),
    parts: [asText(fields.subtitle), body, bullets.map(item => `- ${item}`).join('\n')].filter(
      part => !!part,
    ) as string[],
    notes: asText(fields.notes ?? fields.speakerNotes),
  }
}

function isTitleElement({ role, style, body }: UnknownRecord): boolean {
  // A style on the element itself hides the style of its body, which is read only if the element
  // has no text style of its own.
  const textStyle = typeof style === 'string' ? style : recordOrEmpty(body).style
  return role === 'title' || textStyle === 'display' || textStyle === 'title' || textStyle === 'heading'
}

/**
 * An empty result means that the element has nothing readable, and `parseSlideObject` then skips
 * it.
 */
function elementMarkdown(element: UnknownRecord): string {
  const caption = () => asText(element.caption) ?? ''
  switch (element.type) {
    case 'text':
      return typeof element.text === 'string'
        ? element.text.trim()
        : textFromSlideBody(recordOrEmpty(element.body))
    case 'shape':
      return isRecord(element.body) ? textFromSlideBody(element.body) : (asText(element.text) ?? '')
    case 'table':
      return Array.isArray(element.rows) ? tableMarkdown(element.rows) : caption()
    case 'chart':
      return Array.isArray(element.series)
        ? chartMarkdown(listOrEmpty(element.labels), element.series.filter(isRecord))
        : caption()
    case 'image':
    case 'video':
      // An image with the alternative text " sea " and a caption gives "[sea]". The caption is
      // used only if `alt` is missing.
      return bracketed(element.alt) ?? caption()
    case 'embed':
      return bracketed(element.title) ?? caption()
    default:
      return caption()
  }
}

function bracketed(value: unknown): string | undefined {
  const name = asText(value)
  return name && `[${name}]`
}

/**
 * Maximum size of a table in which short rows are filled up with empty cells. In larger tables, a few long rows could
 * make the text very long.
 */
const MAX_TABLE_CELLS = 10_000

const tableRow = (cells: readonly string[]) => `| ${cells.join(' | ')} |`
const toMarkdownTable = ([header = [], ...rows]: readonly string[][]) =>
  [header, header.map(() => '---'), ...rows].map(tableRow).join('\n')

function tableMarkdown(rows: readonly unknown[]): string {
  const grid = rows.flatMap(row => {
    // A row is either a list of cells or a record with `cells`. Anything else is left out and
    // doesn't count towards the size.
    const cells = Array.isArray(row) ? row : recordOrEmpty(row).cells
    return Array.isArray(cells) ? [cells.map(cellText)] : []
  })
  if (grid.length === 0) return ''
  // Starting at 1 gives a grid of empty rows at least one column.
  const width = grid.reduce((max, cells) => Math.max(max, cells.length), 1)
  // `width` is the length of the longest row, so the difference is never negative, which `Array`
  // would reject with an error.
  const filled = (cells: readonly string[]) => [...cells, ...Array<string>(width - cells.length).fill('')]
  const [header = [], ...rest] = grid
  // The header is filled up even in a large table, because Markdown tables take their number of
  // columns from it and cells beyond that are usually not displayed. Short rows below it are still
  // valid.
  return toMarkdownTable([
    filled(header),
    ...(width * grid.length > MAX_TABLE_CELLS ? rest : rest.map(filled)),
  ])
}

function cellText(cell: unknown): string {
  const { body } = recordOrEmpty(cell)
  const text = isRecord(body) ? textFromSlideBody(body) : textFromUnknown(cell)
  // An unescaped `|` would start another cell and a line break would end the row, so "a|b\nc"
  // becomes "a\|b c".
  return toSingleLine(text).replaceAll('|', '\\|')
}

function chartMarkdown(labels: readonly unknown[], series: readonly UnknownRecord[]): string {
  if (series.length === 0) return ''
  // If there are no labels, or if the table would be too large, list the values of each series instead.
  if (labels.length === 0 || labels.length * series.length > MAX_TABLE_CELLS)
    return series
      .map(({ name, values }) => {
        const title = typeof name === 'string' ? name : 'Series'
        // Joining comes first, so that line breaks in the name or in a value can't split the list
        // item.
        return toSingleLine(`- **${title}**: ${listOrEmpty(values).map(textFromUnknown).join(', ')}`)
      })
      .join('\n')
  const header = ['', ...series.map(({ name }) => cellText(asText(name) ?? 'Value'))]
  // The labels decide the number of rows. A blank label is replaced by its position counted from
  // 1, and a series with too few values leaves its cell empty.
  const rows = labels.map((label, at) => [
    cellText(label) || String(at + 1),
    ...series.map(({ values }) => cellText(listOrEmpty(values)[at])),
  ])
  return toMarkdownTable([header, ...rows])
}

/** Converts paragraphs and lists to Markdown, including the numbering. */
function textFromSlideBody(body: UnknownRecord): string {
  if (!Array.isArray(body.paragraphs)) return asText(body.text) ?? ''
  // Holds the last number used at each level. Like `isInList`, it carries over from one paragraph
  // to the next, so the paragraphs must be converted in order.
  let counts: number[] = []
  let isInList = false
  const lines = body.paragraphs.filter(isRecord).map(({ runs, list, level: rawLevel }) => {
    const text = listOrEmpty(runs)
      .map(run => recordOrEmpty(run).text)
      .filter(part => typeof part === 'string')
      .join('')
    // Fractions are cut off and the result is kept between 0 and 8: 2.7 becomes 2, -1 becomes 0
    // and 20 becomes 8.
    const level = Number.isFinite(rawLevel) ? Math.min(8, Math.max(0, Math.trunc(rawLevel as number))) : 0
    const indent = '  '.repeat(level)
    const hasText = text.trim() !== ''
    // Must be read before `isInList` is updated, since it concerns the previous paragraph. Without
    // the blank line, Markdown would treat plain text after "- Oil" as a continuation of that
    // item.
    const breakAfterList = isInList ? '\n' : ''
    isInList = hasText && (list === 'number' || list === 'bullet')
    if (list === 'number' && hasText) {
      // Forgets deeper levels, so a nested list starts at 1 again under the next item. For a,
      // nested b, then c, the counts go from [1] to [1, 1], are cut to [1] and end as [2].
      counts = counts.slice(0, level + 1)
      counts[level] = (counts[level] ?? 0) + 1
      return `${indent}${counts[level]}. ${text.trim()}`
    }
    // A bullet, plain text or an empty paragraph ends the numbering at every level.
    counts = []
    return list === 'bullet' && hasText ? `${indent}- ${text.trim()}` : breakAfterList + text
  })
  return lines.join('\n').trim()
}

// ---- Slides in Markdown

/** Splits at horizontal rules, or else at second-level headings. */
function splitMarkdownSlides(text: string): string[] {
  const lines = markCodeLines(text.split(/\r\n?|\n/))
  const chunks = splitLinesAt(lines, line => line.isOutsideCode && /^-{3,}$/.test(line.trimmed), 'drop')
  // With fewer than two chunks, the rules separate nothing. Going on with the original `lines`
  // keeps such a rule in the text, as in "a\n\n---".
  if (chunks.length > 1) return chunks
  const isSlideHeading = (line?: Line) => !!line?.isOutsideCode && /^##\s/.test(line.trimmed)
  const linesWithoutDeckTitle = lines.filter((line, at) => {
    const isDeckTitle = line.isOutsideCode && /^#\s/.test(line.trimmed)
    // Otherwise the title of the deck would become a slide of its own before the first heading. A
    // first-level heading followed by anything else stays.
    return !(isDeckTitle && isSlideHeading(nextNonBlankLine(lines, at)))
  })
  return splitLinesAt(linesWithoutDeckTitle, isSlideHeading, 'begin')
}

interface Line {
  text: string
  trimmed: string
  isOutsideCode: boolean
}

/**
 * The fence lines themselves count as code. A block that is never closed extends to the end of the
 * text.
 */
function markCodeLines(lines: readonly string[]): Line[] {
  let isInCodeBlock = false
  return lines.map(text => {
    const trimmed = text.trim()
    const isFence = /^(?:`{3}|~{3})/.test(trimmed)
    if (isFence) isInCodeBlock = !isInCodeBlock
    return { text, trimmed, isOutsideCode: !isInCodeBlock && !isFence }
  })
}

function nextNonBlankLine(lines: readonly Line[], after: number): Line | undefined {
  let at = after + 1
  // Past the last line the comparison is with undefined, so the loop stops and the result is
  // undefined.
  while (lines[at]?.trimmed === '') at++
  return lines[at]
}

function splitLinesAt(
  lines: readonly Line[],
  isSeparator: (line: Line) => boolean,
  separatorLine: 'drop' | 'begin',
): string[] {
  // The first chunk takes the text before any separator. If there is none, it stays empty and is
  // removed at the end, so a leading rule doesn't create a blank slide.
  const chunks: string[][] = [[]]
  for (const line of lines) {
    const startsChunk = isSeparator(line)
    if (startsChunk) chunks.push([])
    if (!startsChunk || separatorLine === 'begin') chunks.at(-1)?.push(line.text)
  }
  return chunks.map(chunk => chunk.join('\n').trim()).filter(Boolean)
}

const NOTES_COMMENT_START = /<!--\s*notes?\s*:/i
/**
 * Matches notes such as "Notes: speak slowly". The first line is excluded, because it may be the title of a slide about
 * notes.
 */
const NOTES_LINE = /\n(?:speaker notes|notes?)[^\S\n]*:(?=[^\n])/i

function parseMarkdownSlide(chunk: string, toPlainText: (markdown: string) => string): Slide {
  // Notes are removed first, so a heading that follows a notes comment can still be the first line
  // with text.
  const { rest, notes } = splitNotes(chunk)
  const lines = rest.split('\n')
  const first = lines.findIndex(line => line.trim() !== '')
  // If the chunk held only notes, `first` is -1 and the missing line is read as empty, so no title
  // is found. Headings of the third level and below don't match and stay in the body.
  const heading = /^##?\s+(\S.*)$/.exec(lines[first]?.trim() ?? '')?.[1]
  // A heading without text, such as one that contains only a picture, stays in the body.
  const title = heading && toPlainText(heading).trim()
  if (title) lines.splice(first, 1)
  return slide(title, lines.join('\n').trim(), notes)
}

function splitNotes(chunk: string): { rest: string; notes?: string } {
  const mark = NOTES_COMMENT_START.exec(chunk)
  // A comment that is never closed doesn't count as notes; the search then goes on with the plain
  // "Notes:" line.
  const end = mark ? chunk.indexOf('-->', mark.index + mark[0].length) : -1
  if (mark && end >= 0) {
    const notes = chunk.slice(mark.index + mark[0].length, end).trim()
    return { rest: (chunk.slice(0, mark.index) + chunk.slice(end + 3)).trim(), notes }
  }
  const line = NOTES_LINE.exec(chunk)
  if (!line) return { rest: chunk }
  // Everything after the colon up to the end of the chunk belongs to the notes, including further
  // lines.
  return { rest: chunk.slice(0, line.index).trim(), notes: chunk.slice(line.index + line[0].length).trim() }
}

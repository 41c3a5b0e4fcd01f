// A Word file as headings, paragraphs, lists and tables.
import { partOf } from './office.ts'
import type { Element } from './xml.ts'
import type { Archive } from './zip.ts'

const DOCUMENT = 'word/document.xml'

export function readWord(archive: Archive) {
  const body = partOf(archive, DOCUMENT)?.first('w:document', 'w:body')
  if (!body) throw new Error('This isn’t a Word document.')
  const styles = styleNames(archive)
  const blocks = body.children.flatMap(child => (typeof child === 'string' ? [] : blockOf(child, styles)))
  const title = blocks[0]?.type === 'title' ? blocks.shift()?.text : undefined
  return { kind: 'word', ...(title && { title }), blocks }
}

interface Block {
  type: string
  text?: string
  level?: number
  rows?: string[][]
}

/** Ids of styles follow the language of the program, their names don't. */
function styleNames(archive: Archive): Map<string, string> {
  const styles = partOf(archive, 'word/styles.xml')?.first('w:styles')?.all('w:style') ?? []
  return new Map(
    styles.map(style => [
      style.attributes['w:styleId'] ?? '',
      (style.first('w:name')?.attributes['w:val'] ?? '').toLowerCase(),
    ]),
  )
}

function blockOf(element: Element, styles: ReadonlyMap<string, string>): Block[] {
  if (element.name === 'w:sdt') {
    const inside = element.first('w:sdtContent')?.children ?? []
    return inside.flatMap(child => (typeof child === 'string' ? [] : blockOf(child, styles)))
  }
  if (element.name === 'w:tbl') {
    const rows = element
      .all('w:tr')
      .map(row => row.all('w:tc').map(cell => [...cell.every('w:p')].map(textOf).join('\n')))
    return [{ type: 'table', rows }]
  }
  const text = element.name === 'w:p' ? textOf(element).trim() : ''
  if (!text) return []
  const style = styles.get(element.first('w:pPr', 'w:pStyle')?.attributes['w:val'] ?? '') ?? ''
  if (style === 'title') return [{ type: 'title', text }]
  const heading = /^heading (\d)/.exec(style)
  if (heading) return [{ type: 'heading', text, level: Number(heading[1]) }]
  const list = element.first('w:pPr', 'w:numPr')
  if (list || /^list (?:bullet|number)/.test(style)) {
    const level = Number(list?.first('w:ilvl')?.attributes['w:val'] ?? Number(/\d/.exec(style)?.[0] ?? 1) - 1)
    return [{ type: 'list-item', text, level }]
  }
  return [{ type: 'paragraph', text }]
}

function textOf(paragraph: Element): string {
  return paragraph.children
    .map(child => {
      if (typeof child === 'string') return ''
      if (child.name === 'w:t') return child.text
      if (child.name === 'w:tab') return '\t'
      if (child.name === 'w:br') return '\n'
      // What was deleted, and how the rest looks, is no text.
      return child.name === 'w:del' || child.name.endsWith('Pr') ? '' : textOf(child)
    })
    .join('')
}

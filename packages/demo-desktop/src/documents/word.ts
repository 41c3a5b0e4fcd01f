// Reads a Word file as headings, paragraphs, lists and tables.
import { readOfficeXmlPart } from './office.ts'
import type { XmlElement } from './xml.ts'
import type { ReadZipEntry } from './zip.ts'

const DOCUMENT_PART = 'word/document.xml'

export function readWordDocument(archive: ReadZipEntry) {
  const body = readOfficeXmlPart(archive, DOCUMENT_PART)?.findChildByPath('w:document', 'w:body')
  if (!body) throw new Error('This isn’t a Word document.')
  const styles = styleNames(archive)
  const blocks = body.children.flatMap(child => (typeof child === 'string' ? [] : parseBlocks(child, styles)))
  const title = blocks[0]?.type === 'title' ? blocks.shift()?.text : undefined
  return { kind: 'word', ...(title && { title }), blocks }
}

interface Block {
  type: string
  text?: string
  level?: number
  rows?: string[][]
}

/** Style names by style id. Use the names, because ids depend on the language of the program that wrote the file. */
function styleNames(archive: ReadZipEntry): Map<string, string> {
  const styles =
    readOfficeXmlPart(archive, 'word/styles.xml')?.findChildByPath('w:styles')?.childrenNamed('w:style') ?? []
  return new Map(
    styles.map(style => [
      style.attributes['w:styleId'] ?? '',
      (style.findChildByPath('w:name')?.attributes['w:val'] ?? '').toLowerCase(),
    ]),
  )
}

function parseBlocks(element: XmlElement, styles: ReadonlyMap<string, string>): Block[] {
  // Blocks can be inside a content control, such as a table of contents.
  if (element.name === 'w:sdt') {
    const inside = element.findChildByPath('w:sdtContent')?.children ?? []
    return inside.flatMap(child => (typeof child === 'string' ? [] : parseBlocks(child, styles)))
  }
  if (element.name === 'w:tbl') {
    const rows = element
      .childrenNamed('w:tr')
      .map(row =>
        row.childrenNamed('w:tc').map(cell => [...cell.descendantsNamed('w:p')].map(readText).join('\n')),
      )
    return [{ type: 'table', rows }]
  }
  const text = element.name === 'w:p' ? readText(element).trim() : ''
  if (!text) return []
  const style = styles.get(element.findChildByPath('w:pPr', 'w:pStyle')?.attributes['w:val'] ?? '') ?? ''
  if (style === 'title') return [{ type: 'title', text }]
  const heading = /^heading (\d)/.exec(style)
  if (heading) return [{ type: 'heading', text, level: Number(heading[1]) }]
  const list = element.findChildByPath('w:pPr', 'w:numPr')
  if (list || /^list (?:bullet|number)/.test(style)) {
    // Levels start at 0, but the styles "list bullet" and "list bullet 2" stand for the first two levels.
    const level = Number(
      list?.findChildByPath('w:ilvl')?.attributes['w:val'] ?? Number(/\d/.exec(style)?.[0] ?? 1) - 1,
    )
    return [{ type: 'list-item', text, level }]
  }
  return [{ type: 'paragraph', text }]
}

function readText(paragraph: XmlElement): string {
  return paragraph.children
    .map(child => {
      if (typeof child === 'string') return ''
      if (child.name === 'w:t') return child.text
      if (child.name === 'w:tab') return '\t'
      if (child.name === 'w:br') return '\n'
      // Skip deleted text, formatting properties, and the second copy of a text box for older programs.
      const isSkipped = child.name === 'w:del' || child.name === 'mc:Fallback' || child.name.endsWith('Pr')
      return isSkipped ? '' : readText(child)
    })
    .join('')
}

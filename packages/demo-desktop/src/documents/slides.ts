// Reads a presentation: the text and the speaker notes of each slide.
import { readOfficePartRelationships, readOfficeXmlPart } from './office.ts'
import type { XmlElement } from './xml.ts'
import type { ReadZipEntry } from './zip.ts'

const PRESENTATION_PART = 'ppt/presentation.xml'
const TITLE_PLACEHOLDERS = new Set(['title', 'ctrTitle'])
/** Placeholders that repeat on every slide, such as slide numbers and footers. */
const REPEATED_PLACEHOLDERS = new Set(['sldNum', 'dt', 'ftr', 'hdr', 'sldImg'])

export function readPresentationSlides(archive: ReadZipEntry) {
  const deck = readOfficeXmlPart(archive, PRESENTATION_PART)?.findChildByPath('p:presentation')
  if (!deck) throw new Error('This isn’t a presentation.')
  const parts = new Map(
    readOfficePartRelationships(archive, PRESENTATION_PART).map(({ id, part }) => [id, part]),
  )
  // The order of this list is the order of the slides. Each entry has only a relationship id,
  // which `parts` turns into the name of the slide's file.
  const slides = (deck.findChildByPath('p:sldIdLst')?.childrenNamed('p:sldId') ?? []).map(
    ({ attributes }, index) => {
      const part = parts.get(attributes['r:id'] ?? '') ?? ''
      const notes = readOfficePartRelationships(archive, part).find(({ type }) => type === 'notesSlide')
      return {
        index: index + 1,
        ...parseSlide(readOfficeXmlPart(archive, part)),
        ...(notes && parseNotes(readOfficeXmlPart(archive, notes.part))),
      }
    },
  )
  return { kind: 'powerpoint', slides }
}

interface Shape {
  type: string
  /** The shape's paragraphs, without empty ones. */
  lines: { text: string; bullet: boolean }[]
}

function parseSlide(slide: XmlElement | null) {
  // Shapes without text are already gone, so an empty title placeholder can't win over a shape
  // that has text.
  const shapes = parseShapes(slide)
  // Generated presentations often have no title placeholders, so the first text is used as the title.
  const titleShape = shapes.find(({ type }) => TITLE_PLACEHOLDERS.has(type)) ?? shapes[0]
  // Compares by identity, so only the shape used as the title is left out, even if another one has
  // the same text.
  const lines = shapes.filter(shape => shape !== titleShape).flatMap(shape => shape.lines)
  const linesWithoutBullet = lines.filter(({ bullet }) => !bullet)
  return {
    ...(titleShape && { title: titleShape.lines.map(({ text }) => text).join(' ') }),
    ...(linesWithoutBullet.length > 0 && { body: linesWithoutBullet.map(({ text }) => text).join('\n') }),
    bullets: lines.filter(({ bullet }) => bullet).map(({ text }) => text),
  }
}

function parseNotes(notes: XmlElement | null) {
  // The notes page repeats the slide's image and number in placeholders of its own, which
  // `parseShapes` skips. Bullets don't matter here.
  const text = parseShapes(notes)
    .flatMap(({ lines }) => lines.map(line => line.text))
    .join('\n')
  return text ? { notes: text } : {}
}

function parseShapes(slide: XmlElement | null): Shape[] {
  return [...(slide?.descendantsNamed('p:sp') ?? [])].flatMap(shape => {
    const placeholder = shape.findChildByPath('p:nvSpPr', 'p:nvPr', 'p:ph')
    // A placeholder without a type is a body by default. The empty type is for plain text boxes,
    // which are no placeholders.
    const type = placeholder ? (placeholder.attributes.type ?? 'body') : ''
    if (REPEATED_PLACEHOLDERS.has(type)) return []
    const lines = (shape.findChildByPath('p:txBody')?.childrenNamed('a:p') ?? []).flatMap(paragraph => {
      const text = paragraph.children
        .map(child => {
          if (typeof child === 'string') return ''
          // A line break separates two words.
          return child.name === 'a:br'
            ? ' '
            : [...child.descendantsNamed('a:t')].map(each => each.text).join('')
        })
        .join('')
      const properties = paragraph.findChildByPath('a:pPr')
      const bulletMark = properties?.findChildByPath('a:buChar') ?? properties?.findChildByPath('a:buAutoNum')
      // Body placeholders inherit their bullets from the layout, so their paragraphs count as
      // bullets unless `a:buNone` turns that off. In other shapes a paragraph needs its own mark:
      // the same line is a bullet in a body, but plain text in a text box.
      const bullet = bulletMark !== undefined || (type === 'body' && !properties?.findChildByPath('a:buNone'))
      return text.trim() ? [{ text, bullet }] : []
    })
    // Keeps the promise that `parseSlide` relies on: each shape has at least one line, so
    // `shapes[0]` always gives a title that isn't blank.
    return lines.length > 0 ? [{ type, lines }] : []
  })
}

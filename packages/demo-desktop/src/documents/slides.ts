// A deck as what each slide says, and what its speaker wanted to say.
import { partOf, relationsOf } from './office.ts'
import type { Element } from './xml.ts'
import type { Archive } from './zip.ts'

const DECK = 'ppt/presentation.xml'
const TITLES = new Set(['title', 'ctrTitle'])
/** They repeat on every slide. */
const FURNITURE = new Set(['sldNum', 'dt', 'ftr', 'hdr', 'sldImg'])

export function readSlides(archive: Archive) {
  const deck = partOf(archive, DECK)?.first('p:presentation')
  if (!deck) throw new Error('This isn’t a presentation.')
  const parts = new Map(relationsOf(archive, DECK).map(({ id, part }) => [id, part]))
  const slides = (deck.first('p:sldIdLst')?.all('p:sldId') ?? []).map(({ attributes }, index) => {
    const part = parts.get(attributes['r:id'] ?? '') ?? ''
    const notes = relationsOf(archive, part).find(({ type }) => type === 'notesSlide')
    return {
      index: index + 1,
      ...slideOf(partOf(archive, part)),
      ...(notes && notesOf(partOf(archive, notes.part))),
    }
  })
  return { kind: 'powerpoint', slides }
}

interface Shape {
  type: string
  /** Its paragraphs. */
  lines: { text: string; bullet: boolean }[]
}

function slideOf(slide: Element | null) {
  const shapes = shapesOf(slide)
  // Decks that were made by programs often have no titles, only a first text.
  const title = shapes.find(({ type }) => TITLES.has(type)) ?? shapes[0]
  const lines = shapes.filter(shape => shape !== title).flatMap(shape => shape.lines)
  const plain = lines.filter(({ bullet }) => !bullet)
  return {
    ...(title && { title: title.lines.map(({ text }) => text).join(' ') }),
    ...(plain.length > 0 && { body: plain.map(({ text }) => text).join('\n') }),
    bullets: lines.filter(({ bullet }) => bullet).map(({ text }) => text),
  }
}

function notesOf(notes: Element | null) {
  const text = shapesOf(notes)
    .flatMap(({ lines }) => lines.map(line => line.text))
    .join('\n')
  return text ? { notes: text } : {}
}

function shapesOf(slide: Element | null): Shape[] {
  return [...(slide?.every('p:sp') ?? [])].flatMap(shape => {
    const place = shape.first('p:nvSpPr', 'p:nvPr', 'p:ph')
    const type = place ? (place.attributes.type ?? 'body') : ''
    if (FURNITURE.has(type)) return []
    const lines = (shape.first('p:txBody')?.all('a:p') ?? []).flatMap(paragraph => {
      const text = [...paragraph.every('a:t')].map(each => each.text).join('')
      const how = paragraph.first('a:pPr')
      const marked = how?.first('a:buChar') ?? how?.first('a:buAutoNum')
      const bullet = marked !== undefined || (type === 'body' && !how?.first('a:buNone'))
      return text.trim() ? [{ text, bullet }] : []
    })
    return lines.length > 0 ? [{ type, lines }] : []
  })
}

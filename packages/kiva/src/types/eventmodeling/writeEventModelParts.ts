// Writes the parts that the horizontal and vertical drawings have in common: lines of data, backgrounds of boxes,
// arrows, and the notes and specifications below the frames.
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escapeXml.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { EmBox, EmRelation, EventModelEntityKind, EventModelingModel } from './eventModel.ts'

/** Distance between the border of a box and its texts. */
export const BOX_PADDING_X = 12
export const BOX_PADDING_Y = 10
/** Distance between the name of a box and its data. */
export const GAP_BELOW_BOX_NAME = 6
export const GAP_BELOW_TITLE = 12
export const GAP_ABOVE_ANNOTATION = 8

const ROUNDED_STYLE = ' style="rx:var(--_r)"'
const HEADING_ATTRS = ' font-weight="var(--_hw)"'
const COLOR_SLOT_BY_KIND = new Map<EventModelEntityKind, number>([
  ['command', 0],
  ['event', 1],
  ['readmodel', 2],
  ['processor', 6],
])

export function splitLinesByCharCount(text: string, maxCharsPerLine: number): string[] {
  return decodeEntities(text)
    .split('\n')
    .flatMap(line => {
      const chars = [...line]
      if (chars.length <= maxCharsPerLine) return line
      const pieces: string[] = []
      for (let at = 0; at < chars.length; at += maxCharsPerLine)
        pieces.push(chars.slice(at, at + maxCharsPerLine).join(''))
      return pieces
    })
}

/** `y` is the baseline of the first line. */
export function writeTextLines(
  lines: readonly string[],
  x: number,
  y: number,
  lineHeight: number,
  attrs: string,
): string {
  if (lines.length === 0) return ''
  const spans = lines.map(
    (line, index) =>
      line && `<tspan ${formatSvgNumbers`x="${x}" y="${y + index * lineHeight}"`}>${escapeXml(line)}</tspan>`,
  )
  const spansSvg = spans.join('')
  return spansSvg && `<text${attrs} xml:space="preserve">${spansSvg}</text>`
}

/** Returns the plain text of each line of a label, for `writeTextLines`. */
export const plainTextLines = ({ lines }: LabelBlock) =>
  lines.map(runs => runs.map(({ text }) => text).join(''))

export function eventBoxAttrs({ id, kind, reset }: EmBox): string {
  return `class="kiva-node kiva-em-${kind}${reset ? ' kiva-em-reset' : ''}" data-id="${decodeAndEscape(id)}"`
}

/**
 * Writes the background of a box: a translucent rectangle in the color of its kind, on top of one in the page color.
 * `framed` adds a border, which boxes without a color always have.
 */
export function writeBoxBackground(
  { kind }: EmBox,
  x: number,
  y: number,
  w: number,
  h: number,
  framed: boolean,
): string {
  const slot = COLOR_SLOT_BY_KIND.get(kind)
  const hasBorder = framed || slot === undefined
  const rect = `<rect ${formatSvgNumbers`x="${x}" y="${y}" width="${w}" height="${h}"`}`
  const backgroundRect = `${rect} fill="var(--_bg)"${hasBorder ? ' stroke="var(--_b)"' : ''}${ROUNDED_STYLE}/>`
  if (slot === undefined) return backgroundRect
  const color = seriesColor(slot)
  return `${backgroundRect}${rect} fill="${color}" stroke="${color}" fill-opacity="0.22"${ROUNDED_STYLE}/>`
}

/**
 * Writes an arrow. `data` is the path of its line. The arrowhead has its tip at (x, y) and points in the direction (dx,
 * dy), which is parallel to an axis.
 */
export function writeArrow(
  { source, target }: EmRelation,
  data: string,
  [x, y]: readonly [x: number, y: number],
  [dx, dy]: readonly [dx: number, dy: number],
): string {
  const id = `${decodeAndEscape(source.id)}-${decodeAndEscape(target.id)}`
  const marker = writeMarker('arrow_point', x, y, dx, dy, 'var(--_l)')
  return `<g class="kiva-edge" data-id="${id}"><path d="${data}" fill="none" stroke="var(--_l)"/>${marker}</g>`
}

/** A note or specification, which is drawn below the frames. */
interface Annotation {
  kind: 'note' | 'specification'
  frame: string
  heading: string
  text: string
}

export function createAnnotations({ boxes, notes, specifications }: EventModelingModel): Annotation[] {
  const names = new Map(boxes.map(({ id, name }) => [id, name]))
  const headingOf = (word: string, frame: string) => {
    const name = names.get(frame)
    return `${word} · ${frame}${name === undefined ? '' : ` ${name}`}`
  }
  return [
    ...notes.map(({ frame, text }) => ({
      kind: 'note' as const,
      frame,
      heading: headingOf('Note', frame),
      text,
    })),
    ...specifications.map(({ frame, given, when, then }) => ({
      kind: 'specification' as const,
      frame,
      heading: headingOf('Given / When / Then', frame),
      text: [
        `Given  ${given.join(', ')}`,
        ...(when.length > 0 ? [`When  ${when.join(', ')}`] : []),
        `Then  ${then.join(', ')}`,
      ].join('\n'),
    })),
  ]
}

export function writeAnnotation(
  { kind, frame }: Annotation,
  { x, y, w, h }: { x: number; y: number; w: number; h: number },
  heading: LabelBlock,
  lines: readonly string[],
  fontSize: number,
  lineHeight: number,
): string {
  const backgroundRect = rectElement(x, y, w, h, ` fill="var(--_bg)" stroke="var(--_b)"${ROUNDED_STYLE}`)
  const font = ` font-size="${fontSize}"`
  const left = x + BOX_PADDING_X
  const top = y + BOX_PADDING_Y
  const name = writeLabelText(
    heading,
    left + heading.width / 2,
    top + heading.height / 2,
    font + HEADING_ATTRS,
  )
  const text = writeTextLines(
    lines,
    left,
    top + heading.height + lineHeight / 2 + 0.35 * fontSize,
    lineHeight,
    font,
  )
  return `<g class="kiva-em-${kind}" data-id="${decodeAndEscape(frame)}">${backgroundRect}${name}${text}</g>`
}

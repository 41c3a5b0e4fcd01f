// What both drawings of an event model share: lines of data, the grounds of boxes, arrows, and the boxes below the
// frames.
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { writeMarker } from '../../svg/edges.ts'
import type { LabelBlock } from '../../text/label.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { EmBox, EmRelation, EntityKind, EventModelingModel } from './model.ts'

/** Between a box and its texts. */
export const INSET_X = 12
export const INSET_Y = 10
/** Between a box's name and its data. */
export const DATA_GAP = 6
export const TITLE_GAP = 12
export const SIDE_GAP = 8

/**
 * This and the next constant start with a space, so they can be appended directly to other
 * attributes.
 */
const ROUNDED = ' style="rx:var(--_r)"'
const HEADING = ' font-weight="var(--_hw)"'
/**
 * A kind without an entry, such as `ui`, has no color. `writeBoxGround` then draws only a bordered
 * box in the page color.
 */
const SLOTS = new Map<EntityKind, number>([
  ['command', 0],
  ['event', 1],
  ['readmodel', 2],
  ['processor', 6],
])

/**
 * Cuts long lines by length alone, even inside words: with `most` = 3, `abcdefg` becomes `abc`,
 * `def`, `g`. Entities are decoded first, so each counts as the character it stands for. `most`
 * must be positive, or the loop wouldn't advance.
 */
export function splitLinesByCharCount(text: string, most: number): string[] {
  return decodeEntities(text)
    .split('\n')
    .flatMap(line => {
      // Spreading splits by code point, so a character made of two UTF-16 units counts once and is
      // never cut in half.
      const chars = [...line]
      if (chars.length <= most) return line
      const pieces: string[] = []
      for (let at = 0; at < chars.length; at += most) pieces.push(chars.slice(at, at + most).join(''))
      return pieces
    })
}

/** `y` is the baseline of the first line. */
export function writeTextLines(
  lines: readonly string[],
  x: number,
  y: number,
  step: number,
  attrs: string,
): string {
  if (lines.length === 0) return ''
  // An empty line writes nothing but still counts in `index`, so it leaves a gap. With `y` = 20
  // and `step` = 15, the third line is at 50 even if the second is empty.
  const spans = lines.map(
    (line, index) => line && `<tspan ${path`x="${x}" y="${y + index * step}"`}>${escapeXml(line)}</tspan>`,
  )
  const written = spans.join('')
  // If all lines are empty, no text element is written. Preserving spaces keeps indentation and
  // the double spaces after words such as `Given`.
  return written && `<text${attrs} xml:space="preserve">${written}</text>`
}

/** The lines of a label, for `writeTextLines`. */
export const linesOf = ({ lines }: LabelBlock) => lines.map(runs => runs.map(({ text }) => text).join(''))

export function boxAttrs({ id, kind, reset }: EmBox): string {
  return `class="kiva-node kiva-em-${kind}${reset ? ' kiva-em-reset' : ''}" data-id="${decodeAndEscape(id)}"`
}

/** `framed` draws a border under the colour too. */
export function writeBoxGround(
  { kind }: EmBox,
  x: number,
  y: number,
  w: number,
  h: number,
  framed: boolean,
): string {
  const slot = SLOTS.get(kind)
  // Without a color, only the border sets the box apart from a page of the same color.
  const hasBorder = framed || slot === undefined
  // Left unclosed on purpose, since both rectangles share this geometry and add their own fill.
  const rect = `<rect ${path`x="${x}" y="${y}" width="${w}" height="${h}"`}`
  const paper = `${rect} fill="var(--_bg)"${hasBorder ? ' stroke="var(--_b)"' : ''}${ROUNDED}/>`
  // Compare with undefined, not for truthiness: the slot of `command` is 0. For colored boxes, the
  // rectangle below is opaque, so that nothing behind the box shines through the translucent one.
  if (slot === undefined) return paper
  const color = seriesColor(slot)
  return `${paper}${rect} fill="${color}" stroke="${color}" fill-opacity="0.22"${ROUNDED}/>`
}

/** From its tip, an arrow points in a direction along one axis. */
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

/** A note or a specification. */
interface SideBox {
  kind: 'note' | 'specification'
  frame: string
  heading: string
  text: string
}

/**
 * Turns notes and specifications into one list of boxes with the same shape, notes first, whatever
 * their order in the text. A specification has two or three lines of text, because `When` is left
 * out if it is empty.
 */
export function sideBoxesOf({ boxes, notes, specifications }: EventModelingModel): SideBox[] {
  const names = new Map(boxes.map(({ id, name }) => [id, name]))
  const headingOf = (word: string, frame: string) => {
    // A frame that isn't among the boxes still gets a heading, such as `Note · 03`, just without a
    // name.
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

/**
 * The caller supplies the rectangle, the measured heading, and the split lines. Nothing is wrapped
 * or clipped here, so the rectangle must already be large enough.
 */
export function writeSideBox(
  { kind, frame }: SideBox,
  { x, y, w, h }: { x: number; y: number; w: number; h: number },
  heading: LabelBlock,
  lines: readonly string[],
  size: number,
  step: number,
): string {
  const ground = rectAt(x, y, w, h, ` fill="var(--_bg)" stroke="var(--_b)"${ROUNDED}`)
  const font = ` font-size="${size}"`
  const left = x + INSET_X
  const top = y + INSET_Y
  // The label is positioned by its center, so half its width is added to align its left edge with
  // the lines below.
  const name = writeLabelText(heading, left + heading.width / 2, top + heading.height / 2, font + HEADING)
  // Half a step leads to the middle of the first line, and 0.35 of the font size from there to its
  // baseline. With `top` = 110, a heading height of 20, `step` = 18, and `size` = 14, the baseline
  // is at 143.9.
  const text = writeTextLines(lines, left, top + heading.height + step / 2 + 0.35 * size, step, font)
  return `<g class="kiva-em-${kind}" data-id="${decodeAndEscape(frame)}">${ground}${name}${text}</g>`
}
